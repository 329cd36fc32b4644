// What a document knows of an open input: the objects that it has made of the input's, and records of single
// readers, such as "the layers have been read".
//
// What pages merely show (fonts, pictures, forms, layers) is known as long as the input is open, so that it
// is stored once however often a page comes. What a page can do belongs to one copy of it. The copies form
// sets, as the pages of one contract when a file gets several of them: an annotation that two pages list
// stays one within a set, and each set has its own. Nothing is ever forgotten singly. A new set, and a new
// form, begins with fresh knowledge.
//
// A set begins when the page comes again that began the one before. So it does when one comes again whose
// field reaches over several pages; a cover that came again directly before goes along. Any other page may
// come again within a set, as the terms of business do behind each page of a contract: it begins a smaller
// set inside.
//
// A set may lack the first page of the one before: after 1 2 3 and 2 3, page 1 begins the next. That takes
// two repeated pages in the order of the file; a whole file that was imported at once is no example.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <type_traits>
#include <typeindex>
#include <unordered_map>

#include "import/document/object_map.h"

namespace Vidudi {

class CPDFAction;
class CPDFBaseAnnot;
class CPDFField;
class CPDFPage;
class CPDFSeparationInfo;
class TImportRef;
struct FormFontRole;

// A role in the object map, or a record of a reader, that is known only within a set derives from this.
struct OfOneSet {};

template <class Role, class... Others>
inline constexpr bool kIsAmong = (std::is_same_v<Role, Others> || ...);

template <class Role>
inline constexpr bool kIsOfOneSet =
    kIsAmong<Role, CPDFAction, CPDFBaseAnnot, CPDFField, CPDFSeparationInfo, TImportRef> ||
    std::is_base_of_v<OfOneSet, Role>;

// A form that is deleted gives its fonts away.
template <class Role>
inline constexpr bool kIsOfForm = kIsAmong<Role, FormFontRole>;

struct Knowledge {
  // Made on first use.
  template <class Record>
  Record& RecordOf() {
    std::shared_ptr<void>& record = records[typeid(Record)];
    if (!record) record = std::make_shared<Record>();
    return *static_cast<Record*>(record.get());
  }

  ObjectMap map;
  std::unordered_map<std::type_index, std::shared_ptr<void>> records;
};

// import/document/page_copies.h begins the sets and notes their pages.
struct ImportedSet : Knowledge {
  struct Page {
    size_t place = 0;          // in NavigationState::importedPages: the first copy that is there
    CPDFPage* copy = nullptr;  // the latest; null until one comes
    size_t order = 0;          // in which the pages came, from 1; those of a whole file at once
  };
  using Pages = std::unordered_map<int32_t, Page>;  // by the index in the input; also those that links await

  Pages pages;
  std::optional<int32_t> first;        // the page with which it began
  std::shared_ptr<ImportedSet> outer;  // in which its pages come again
  // As long as the pages in front of `first` have not come, the set that has them: this one may be another
  // sheet of that letter, and its actions mean the fields there.
  std::shared_ptr<ImportedSet> front;
};

// Each role has its home in one of the three.
struct ObjectMaps {
  template <class Role>
  Knowledge& For() {
    if constexpr (kIsOfOneSet<Role>) {
      return *set;
    } else if constexpr (kIsOfForm<Role>) {
      return form;
    } else {
      return shared;
    }
  }

  template <class T, class Role = T>
  T* Find(const Value& value) {
    return For<Role>().map.template Find<T, Role>(value);
  }
  // Does nothing without a place.
  template <class T, class Role = T>
  void Set(const Value& value, std::type_identity_t<T>* object) {
    if (ObjectMap::HasPlace(value)) For<Role>().map.template EntryOf<Role>(value).object = object;
  }

  // What pages that come again lack may be in the set around them.
  template <class T>
  T* FindInSets(const Value& value) const {
    T* found = nullptr;
    for (const ImportedSet* each = set.get(); each && !found; each = each->outer.get())
      found = each->map.template Find<T>(value);
    return found;
  }

  Knowledge shared;
  Knowledge form;
  std::shared_ptr<ImportedSet> set = std::make_shared<ImportedSet>();  // of the page that is being read
};

}  // namespace Vidudi
