/*
 * Prepares the class records for the host that loads the plug-in and hands them over. The host
 * calls REALPluginMain, which stores the resolver and the host's version and then runs
 * PluginEntry. That first joins the method tables of all areas into the main class, and then
 * registers the classes one after another, base classes first. The version must be known before
 * PluginEntry runs, because it decides which methods the main class gets and which flags are
 * added. The records are changed in place, so they are not const.
 */
#include "plugin/registration.h"

#include <vector>

#include "plugin/boundary.h"
#include "plugin/classes/color_classes.h"
#include "plugin/classes/content_classes.h"
#include "plugin/classes/document_classes.h"
#include "plugin/classes/field_classes.h"
#include "plugin/classes/font_classes.h"
#include "plugin/classes/interactive_classes.h"
#include "plugin/classes/main_class.h"
#include "plugin/classes/parse_interface.h"
#include "plugin/classes/signature_class.h"
#include "plugin/classes/value_classes.h"
#include "plugin/constants.h"
#include "plugin/method_table.h"
#include "plugin/methods/shared.h"

namespace plugin {

// Stays 0 until REALPluginMain asks the host. With 0 both version tests in this file fail, so an
// unknown host is treated as an old one.
double hostVersion = 0.0;

namespace {

// script_errors.cpp creates its exceptions by class name, so the names here and the strings there
// must match exactly.
ClassDefinition errorException = {.name = "VidudiErrorExceptionVeva", .super = "RuntimeException"};
ClassDefinition notInitializedException = {.name = "VidudiNotInitializedExceptionVeva",
                                           .super = "RuntimeException"};
ClassDefinition missingFunctionException = {.name = "VidudiMissingFunctionExceptionVeva",
                                            .super = "RuntimeException"};

// These live at file scope so that the joined rows outlast completeMainClass. They are also
// writable copies, which leaves the constant tables of the areas untouched when flags are added.
std::vector<MethodDefinition> mainMethods;
std::vector<ConstantDefinition> mainConstants;

void completeMainClass() {
  // Without this a second call would append every method again.
  mainMethods.clear();
  for (const auto& area :
       {kDocumentMethods, kPageMethods,     kTextMethods,          kFontMethods,        kDrawingMethods,
        kImageMethods,    kMetadataMethods, kFormattedTextMethods, kTemplateMethods,    kColorMethods,
        kLayerMethods,    kMetafileMethods, kFormMethods,          kAnnotationMethods,  kNavigationMethods,
        kFileMethods,     kImportMethods,   kInterpreterMethods,   kConformanceMethods, kProtectionMethods})
    mainMethods.insert(mainMethods.end(), area.begin(), area.end());
  // Older hosts cannot declare a ParamArray.
  if (hostVersion >= 2008.0)
    mainMethods.insert(mainMethods.end(), kParamArrayMethods.begin(), kParamArrayMethods.end());
  mainConstants = ClassConstants();
  // Assigned only after the last insert: a growing vector can move its elements, which would
  // invalidate any reference to them taken earlier.
  mainClass.methods = mainMethods;
  mainClass.constants = mainConstants;
  mainClass.sharedMethods = sharedMethods;
  // Must follow the assignments above, as it walks the methods that the class record holds at this
  // moment.
  FixMemberFlagsForHost(mainClass);
}

}  // namespace

// The records mark for themselves what they need: one with kFlag4OnNewHosts gains 4, one with
// kFlag8OnNewHosts gains 8, and others stay as they are. Bits are only added, and the marks remain
// set. The class record itself is treated like its members.
void FixMemberFlagsForHost(ClassDefinition& definition) {
  if (hostVersion < 2010.029) return;
  const auto fix = [](auto& record) {
    if (record.flags & kFlag4OnNewHosts) record.flags |= 4;
    if (record.flags & kFlag8OnNewHosts) record.flags |= 8;
  };
  fix(definition);
  for (auto& method : definition.methods) fix(method);
  for (auto& method : definition.sharedMethods) fix(method);
  for (auto& property : definition.properties) fix(property);
  for (auto& property : definition.moreProperties) fix(property);
}

void RegisterClassDefinition(ClassDefinition& definition) {
  // Adding 15 and clearing the low four bits rounds up: 20 becomes 35 and then 32, while 0, 16 and
  // 32 stay the same.
  definition.dataSize = (definition.dataSize + 15) & ~15;
  PluginRegisterClass(&definition);
}

void PluginEntry() {
  // Comes before the loop, which registers mainClass along with the others and needs its methods
  // and constants in place.
  completeMainClass();
  // In this order: a class comes after the classes that it derives from.
  for (ClassDefinition* definition : {&printSettingsClass,
                                      &namedDestClass,
                                      &rectClass,
                                      &intRectClass,
                                      &matrixClass,
                                      &bookmarkClass,
                                      &annotationClass,
                                      &annotationExClass,
                                      &missingFunctionException,
                                      &notInitializedException,
                                      &errorException,
                                      &fileSpecClass,
                                      &extGStateClass,
                                      &extGState2Class,
                                      &fontClass,
                                      &mainClass,
                                      &choiceValueClass,
                                      &cmapClass,
                                      &imageClass,
                                      &stackClass,
                                      &textRecordAClass,
                                      &textRecordWClass,
                                      &colorSpaceClass,
                                      &deviceNAttributesClass,
                                      &fieldClass,
                                      &fieldExClass,
                                      &parseInterfaceClass,
                                      &pageLabelClass,
                                      &sigParmsClass})
    RegisterClassDefinition(*definition);
}

}  // namespace plugin

// The host finds this function by its plain name, hence the C linkage and the default visibility.
extern "C" __attribute__((visibility("default"))) void REALPluginMain(plugin::Resolver resolver) {
  // Stored before the first call to the host below. The parameter hides the global of the same
  // name, so the global is written with its namespace.
  plugin::resolver = resolver;
  plugin::RegisterPluginVersion(9);
  plugin::hostVersion = plugin::REALGetRBVersion();
  // PluginEntry fills vectors and can run out of memory; contained keeps an exception from
  // crossing the C boundary into the host.
  plugin::contained(&plugin::PluginEntry);
}
