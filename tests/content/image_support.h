// Help for the tests of images: a picture, files of it, and documents as other programs see them.
#pragma once

#include <string>

#include "support/engine.h"
#include "support/pdf_check.h"

// A colourful picture of odd size as a PPM file; returns its path.
constexpr int kPictureWidth = 61, kPictureHeight = 47;
std::string MakePicture();

// Runs a command in which $S is that picture and $F the file to make; returns the path of the latter.
std::string MakeImage(const std::string& command, const std::string& name = "image");

// The mean difference of a colour value between two image files.
double Difference(const std::string& a, const std::string& b);

// A document with an open page.
class ImageDocument {
 public:
  explicit ImageDocument(const std::string& name = "out.pdf");
  operator IPDF*() const { return pdf_; }

  // Closes it. An empty text when everything went well.
  std::string Finish();
  std::string TakeErrors() { return pdf_.TakeErrors(); }
  const std::string& path() const { return path_; }

  // What "pdfimages -list" tells of each placing: type, width, height, colour, components, bits, coding.
  std::string List() const;
  // The image objects, without their streams.
  std::string Dictionaries() const;
  // The page as an image file, where a picture stands at (10, 10) with one unit a pixel.
  std::string RenderedPicture() const;

 private:
  Engine pdf_;
  const std::string path_;
};
