"""Holds results of the polygon clipper against shapely. Each line of the file is a case in JSON:
[operation, subject, clip, result]. Prints the cases that differ, then the number of those that agree."""
import json
import sys

from shapely.geometry import LineString, MultiPolygon, Polygon
from shapely.ops import polygonize, unary_union


def crossings(contours, point):
    return sum((y0 > point.y) != (y1 > point.y) and point.x < x0 + (x1 - x0) * (point.y - y0) / (y1 - y0)
               for contour in contours for (x0, y0), (x1, y1) in zip(contour, contour[1:] + contour[:1]))


def even_odd(contours):
    faces = polygonize([unary_union([LineString(contour + contour[:1]) for contour in contours])])
    return unary_union([Polygon()] + [face for face in faces if crossings(contours, face.representative_point()) % 2])


def clockwise_area(contour):
    return sum(x1 * y0 - x0 * y1 for (x0, y0), (x1, y1) in zip(contour, contour[1:] + contour[:1])) / 2


agreeing = 0
for line in open(sys.argv[1]):
    operation, subject, clip, result = json.loads(line)
    method = ('difference', 'intersection', 'symmetric_difference', 'union')[operation]
    expected = getattr(even_odd(subject), method)(even_odd(clip))
    areas = [part for part in getattr(expected, 'geoms', [expected]) if part.area > 0]
    apart = MultiPolygon(areas).symmetric_difference(even_odd(result)).area
    if apart < 1e-6 and abs(expected.area - sum(map(clockwise_area, result))) < 1e-6:
        agreeing += 1
    else:
        print(line, end='')
print(agreeing, 'agree')
