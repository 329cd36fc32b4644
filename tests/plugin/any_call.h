// Calls of whatever the plug-in has registered, with arguments that are chosen by their declared types alone.
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "host/objects.h"
#include "host/script.h"

class AnyCall : public testing::TestWithParam<int> {
 protected:
  using Value = script::Value;
  using Method = plugin::MethodDefinition;

  AnyCall();
  ~AnyCall() override;

  // The values to try. The first is nil or 0, the second an ordinary one.
  const std::vector<Value>& valuesFor(const plugin::Parameter& parameter);
  // All nil, all ordinary, all extreme.
  std::vector<script::Arguments> uniform(const Method& method);
  // Those, and each parameter through all its values, while the others are ordinary or the first handles.
  std::vector<script::Arguments> variations(const Method& method);
  static const plugin::Declaration& declarationOf(const Method& method);

  // `object` is nil for a shared method. The objects that come back are kept for readKept.
  struct Outcome {
    Value result;
    std::string exception;
  };
  Outcome call(const Value& object, const Method& method, script::Arguments arguments);
  // Reads all that an object has, by its properties and by its methods; the text is that of the properties.
  std::string read(const Value& object);
  // Expects the objects to read as they did when they came.
  void readKept();

  // A document in memory with an input, an open page, and handles 0 and 1 of most kinds.
  Value openDocument();
  // Closes it as far as that is possible. What is reported as written must be a file that can be read; it is
  // the answer.
  std::string finish(const Value& pdf);

  script::Host host{PLUGIN_LIBRARY, 2011.0};
  const plugin::ClassDefinition& mainClass = host.definition("VaveraZuri");
  std::function<int()> onError = [] { return 0; };

 private:
  std::vector<Value> objectsOf(std::string_view type);
  void furnish(const Value& pdf);
  void keep(const Value& value);

  std::string input_;
  std::map<std::string, std::vector<Value>> values_;
  std::vector<std::pair<Value, std::string>> kept_;
  Value events_;
};
