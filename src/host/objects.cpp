/*
 * Counts the host's objects, ends them when their last reference goes, and builds instances of the
 * classes in `state`. newInstance() adopts the first reference before the native constructors run,
 * so when one of them raises an exception, that reference is still dropped through release(). The
 * lookups of State go through its classes in order and take the first match.
 */
#include "host/objects.h"

#include <cstring>
#include <filesystem>

namespace {

size_t living = 0;

}  // namespace

plugin::HostObject::HostObject() { ++living; }
plugin::HostObject::~HostObject() { --living; }

namespace script {

std::unique_ptr<State> state;

size_t livingStrings();
size_t Host::living() { return ::living + livingStrings(); }

void retain(HostObject* object) { ++object->references; }
void release(HostObject* object) {
  // A retain and release inside finish() take the count from 1 to 2 and back, so they do not
  // delete the object a second time.
  if (object->references > 1) {
    --object->references;
    return;
  }
  // The last reference stays until the object has finished, so that what runs there can refer to it.
  object->finish();
  delete object;
}

FolderItem::FolderItem(const std::string& path) : path(std::filesystem::absolute(path).lexically_normal()) {}

Picture::Picture(int32_t width, int32_t height, std::vector<uint32_t> given)
    : width(width), height(height), pixels(std::move(given)) {
  // Missing pixels become 0. The row pointers are taken after this resize, which may move the
  // buffer.
  pixels.resize(static_cast<size_t>(width) * height);
  for (int32_t y = 0; y < height; ++y) rows.push_back(pixels.data() + static_cast<size_t>(y) * width);
}

bool Class::isA(std::string_view type) const {
  return plugin::sameWord(type, "Object") || plugin::sameWord(type, name) || (super && super->isA(type));
}

void* Instance::operator new(size_t size, const Class& type) {
  // With a size of 100 and a dataEnd of 140, 140 bytes are allocated and the last 40 zeroed.
  void* memory = ::operator new(std::max(size, type.dataEnd));
  std::memset(static_cast<char*>(memory) + size, 0, std::max(size, type.dataEnd) - size);
  return memory;
}

void Instance::finish() {
  // The derived class goes first; newInstance() constructs in the opposite order, base first.
  for (const Class* level = &type; level; level = level->super)
    if (level->definition && level->definition->destructor) level->definition->destructor(this);
}

Value::Object newInstance(const Class& type, Handlers handlers) {
  const auto object = Value::Object::adopt(new (type) Instance(type, std::move(handlers)));
  std::vector<const Class*> levels;
  for (const Class* level = &type; level; level = level->super) levels.insert(levels.begin(), level);
  runNative([&] {
    for (const Class* level : levels)
      if (level->definition && level->definition->constructor) level->definition->constructor(object.get());
  });
  return object;
}

const Class* State::find(std::string_view name) const {
  for (const auto& type : classes)
    if (plugin::sameWord(type->name, name)) return type.get();
  return nullptr;
}

const Class& State::need(std::string_view name) const {
  if (const Class* type = find(name)) return *type;
  throw std::invalid_argument("no class " + std::string(name));
}

}  // namespace script
