/*
 * Checks a page's raw objects for missing content streams and for faulty XObjects that are merely
 * empty, and rewrites a page's Contents so that it can be drawn to the end. The two checks change
 * nothing; complete_contents replaces the page object in the XRef. A Page made from that object no
 * longer shows which streams were missing.
 */
#include "pdf/lost_content.h"

#include <Array.h>
#include <Stream.h>
#include <XRef.h>

#include <iterator>
#include <string>

namespace zelk::pdf {
namespace {

// The data is read undecoded, so a broken filter cannot make a full stream look empty. What is no
// stream counts as empty too.
bool is_empty(Object& object) {
  if (!object.isStream()) return true;
  Stream* const data = object.getStream()->getUndecodedStream();
  data->reset();
  return data->getChar() == EOF;
}

bool has_extent(const Object& object) {
  const Dict& entries = *object.streamGetDict();
  const auto is_positive = [&](const char* key) {
    const Object side = entries.lookup(key);
    return side.isNum() && side.getNum() > 0;
  };
  const Object box = entries.lookup("BBox");
  return (box.isArray() && box.arrayGetLength() == 4) || (is_positive("Width") && is_positive("Height"));
}

}  // namespace

bool lacks_contents(Page& page, XRef& objects) {
  const Object contents = page.getContents();
  // Null has two causes: a page without the entry, which is merely blank, or a reference that
  // leads nowhere. The unresolved entry tells them apart.
  if (contents.isNull()) return !objects.fetch(page.getRef()).dictLookupNF("Contents").isNull();
  if (!contents.isArray()) return !contents.isStream();
  for (int i = 0; i < contents.arrayGetLength(); ++i) {
    if (!contents.arrayGet(i).isStream()) return true;
  }
  return false;
}

void complete_contents(XRef& objects, Ref page) {
  // Static because MemStream points into this text and does not copy it.
  static const std::string saved_states = [] {
    constexpr int most_stray_operators = 1000;  // a program may leave one behind each line of text
    std::string operators;
    for (int i = 0; i < most_stray_operators; ++i) operators += "q\n";
    return operators;
  }();
  Object entries = objects.fetch(page);
  if (!entries.isDict()) return;
  auto* const streams = new Array(&objects);
  Stream* const saving = new MemStream(saved_states.data(), 0, std::ssize(saved_states), Object(new Dict(&objects)));
  streams->add(Object(saving));
  const Object contents = entries.dictLookup("Contents");
  if (contents.isStream()) streams->add(entries.dictLookupNF("Contents").copy());
  for (int i = 0; contents.isArray() && i < contents.arrayGetLength(); ++i) {
    if (contents.arrayGet(i).isStream()) streams->add(contents.arrayGetNF(i).copy());
  }
  entries.dictSet("Contents", Object(streams));
  objects.setModifiedObject(&entries, page);
}

bool only_empty_objects_are_faulty(Page& page) {
  const Dict* const resources = page.getResourceDict();
  const Object objects = resources ? resources->lookup("XObject") : Object(objNull);
  if (!objects.isDict()) return false;
  bool found = false;
  for (int i = 0; i < objects.dictGetLength(); ++i) {
    Object object = objects.dictGetVal(i);
    // Tested first because has_extent needs a stream.
    if (is_empty(object)) {
      found = true;
    } else if (!has_extent(object)) {
      return false;
    }
  }
  return found;
}

}  // namespace zelk::pdf
