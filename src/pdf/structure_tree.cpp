// One walk down the tree, in which each element refines the tag that it got from its parent.
#include "pdf/structure_tree.h"

#include <StructElement.h>
#include <StructTreeRoot.h>

namespace zelk::pdf {
namespace {

using Kind = PDFTAG::Kind;

// Bounds the recursion of holds_table and visit, so that very deep nesting cannot exhaust the
// stack. What lies deeper is left out.
constexpr int deepest_nesting = 200;

// Searches all descendants, not just the children, since an inner table usually sits below a row
// and a cell. `depth` goes on from the caller's, so the limit counts from the root.
bool holds_table(const StructElement& element, int depth) {
  for (unsigned i = 0; depth < deepest_nesting && i < element.getNumChildren(); ++i) {
    const StructElement& child = *element.getChild(static_cast<int>(i));
    if (child.getType() == StructElement::Table || holds_table(child, depth + 1)) return true;
  }
  return false;
}

bool is_underlined(const StructElement& element) {
  const Attribute* decoration = element.findAttribute(Attribute::TextDecorationType);
  return decoration && decoration->getValue()->isName("Underline");
}

class TreeWalk {
 public:
  explicit TreeWalk(PDFDoc& document) : document_(document) {}

  // Moves the result out, so it can only be called on a walk that is then given up.
  std::map<int, std::vector<TaggedContent>> run(const StructTreeRoot& root) && {
    for (unsigned i = 0; i < root.getNumChildren(); ++i) visit(*root.getChild(static_cast<int>(i)), {});
    return std::move(pages_);
  }

 private:
  struct Context {
    // Its identity is 0 until start() has run for the element or one above it; note_content drops
    // content met before that.
    PDFTAG tag;
    bool in_paragraph = false;
    bool in_item = false;  // the label and the body of a list item share a line, so they make one paragraph
    int depth = 0;
  };

  // Each call has its own copy of `context`, so what an element changes reaches its descendants
  // but not its siblings.
  void visit(const StructElement& element, Context context) {
    if (element.getType() == StructElement::MCID) return note_content(element, context);
    if (++context.depth > deepest_nesting) return;
    refine(context, element);
    // An underline set on an outer element holds for all within it, even where the inner ones name
    // none.
    context.tag.underlines |= is_underlined(element);
    for (unsigned i = 0; i < element.getNumChildren(); ++i) visit(*element.getChild(static_cast<int>(i)), context);
  }

  void note_content(const StructElement& content, const Context& context) {
    Ref page = Ref::INVALID();
    if (context.tag.identity == 0 || !content.getPageRef(page)) return;
    const auto [known, is_new] = page_numbers_.try_emplace(page.num);
    // Looked up once for each page object, as many pieces of content share a page.
    if (is_new) known->second = document_.findPage(page);
    // Appended as the walk meets it, which keeps each page's list in the order of the tree.
    pages_[known->second].push_back({content.getMCID(), context.tag});
  }

  void start(Context& context, Kind kind) {
    context.tag.kind = kind;
    // Incremented before use, so no key is 0. Cells, sections and groups draw on the same counter.
    context.tag.identity = ++last_key_;
    context.in_paragraph = kind == Kind::paragraph;
    context.in_item = false;
  }

  void refine(Context& context, const StructElement& element) {
    using enum StructElement::Type;
    const StructElement::Type type = element.getType();
    // All that stands in a table belongs to its cell.
    if (context.tag.kind == Kind::table || context.tag.kind == Kind::container_table) {
      // Other elements leave the tag's keys alone. A table within a cell keeps the outer table's
      // identity, and only its cells get new keys.
      if (type == TD || type == TH || type == Caption) context.tag.cell = ++last_key_;
    } else if (type == Table) {
      start(context, holds_table(element, context.depth) ? Kind::container_table : Kind::table);
    } else if (type == Figure) {
      start(context, Kind::figure);
    } else if (type == LI || type == TOCI) {
      start(context, Kind::paragraph);
      context.in_item = true;
    } else if (element.isGrouping() || type == BlockQuote || type == Caption || type == Note) {
      start(context, Kind::paragraph);
      // Takes back what start() has just set, except for a Note: a Span directly below a Sect then
      // begins its own paragraph.
      context.in_paragraph = type == Note;
      if (type == Part || type == Art || type == Sect) context.tag.section = ++last_key_;
      if (type == Div) context.tag.group = ++last_key_;
    } else if (element.isBlock() ? !context.in_item : !context.in_paragraph && context.tag.kind != Kind::figure) {
      start(context, Kind::paragraph);
    }
  }

  PDFDoc& document_;
  std::uint64_t last_key_ = 0;
  std::map<int, int> page_numbers_;  // by object number
  std::map<int, std::vector<TaggedContent>> pages_;
};

}  // namespace

std::map<int, std::vector<TaggedContent>> read_structure_tree(PDFDoc& document) {
  const StructTreeRoot* root = document.getStructTreeRoot();
  if (!root) return {};
  return TreeWalk(document).run(*root);
}

}  // namespace zelk::pdf
