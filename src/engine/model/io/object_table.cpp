// The kind and width of every stored member, class by class.

#include "engine/model/io/object_table.h"

namespace zelk {
namespace {

// Describes, as compile-time tables, the kind and width of each member of the stored classes.
// Small helpers build the entries, an array per class lines them up, and a final table gathers the
// arrays. The writer puts that table at the front of a file and steps through it while writing;
// the reader steps through it side by side with the table found in the file. Position is the only
// key, so moving or removing an entry shifts the members behind it.
constexpr MEMBER_INFO integer(int width) { return {MemberKind::integer, width}; }
// The width of 1 is no bit count. It only has to be positive, so that is_stored() holds and a
// cursor's next() reports the nested object as present.
constexpr MEMBER_INFO nested(MemberKind kind, StoredClass inner) { return {kind, 1, static_cast<int>(inner)}; }
constexpr MEMBER_INFO embedded(StoredClass inner) { return nested(MemberKind::embedded, inner); }
constexpr MEMBER_INFO list(StoredClass inner) { return nested(MemberKind::list, inner); }

// Signedness is not recorded here. The reader extends the sign according to the C++ type, so i4
// yields 0 to 15 in an unsigned field and -8 to 7 in a signed one.
constexpr MEMBER_INFO i4 = integer(4);
constexpr MEMBER_INFO i8 = integer(8);
constexpr MEMBER_INFO i16 = integer(16);
constexpr MEMBER_INFO i32 = integer(32);
constexpr MEMBER_INFO f32{MemberKind::real, 32};
constexpr MEMBER_INFO f64{MemberKind::real, 64};
constexpr MEMBER_INFO flag{MemberKind::flag, 1};
// Nothing is written for a width of -1, but a file whose own table has 1 at this place still holds
// the bit. MemberReader::skip() then drops abs(-1) = 1 bit to stay aligned.
constexpr MEMBER_INFO retired_flag{MemberKind::flag, -1};
constexpr MEMBER_INFO point = embedded(StoredClass::point);
constexpr MEMBER_INFO float_point = embedded(StoredClass::float_point);
constexpr MEMBER_INFO box = embedded(StoredClass::box);
constexpr MEMBER_INFO bezier = embedded(StoredClass::bezier);
constexpr MEMBER_INFO metric = embedded(StoredClass::metric);

// clang-format off
constexpr MEMBER_INFO point_members[] = {i16, i16};
constexpr MEMBER_INFO float_point_members[] = {f32, f32};
constexpr MEMBER_INFO box_members[] = {point, point};
constexpr MEMBER_INFO colour_members[] = {i8, i8, i8};
constexpr MEMBER_INFO chop_point_members[] = {
    point, integer(10), integer(24), i16, i4, i4, flag, flag, flag, flag, flag, flag, flag, i32, i32};
constexpr MEMBER_INFO choice_members[] = {
    integer(-32), i16, retired_flag, flag, flag, flag, i4, integer(20), i8, i8, i8, i8, flag, flag};
constexpr MEMBER_INFO candidate_members[] = {
    box, list(StoredClass::choice), i16, i16, flag, flag, retired_flag, i8, i8, retired_flag, retired_flag,
    flag, flag, flag, flag, i32, i32, i32, i8, i8, flag};
constexpr MEMBER_INFO clump_members[] = {
    box, i16, i16, i16, i16, i8, i8, flag, flag, flag, flag, flag, retired_flag, flag, flag, flag,
    integer(2), i32, i16};
constexpr MEMBER_INFO word_members[] = {
    box, embedded(StoredClass::colour), i8, flag, flag, flag, retired_flag, flag, i16, flag, flag};
constexpr MEMBER_INFO word_break_members[] = {list(StoredClass::word), box, i32, i16, i16};
constexpr MEMBER_INFO bezier_members[] = {i4, float_point, float_point, float_point, float_point};
constexpr MEMBER_INFO spline_members[] = {i4, f32, bezier, bezier, bezier, bezier, bezier, bezier, bezier, bezier};
constexpr MEMBER_INFO text_line_members[] = {box, i16, i16, i16, i16, embedded(StoredClass::spline)};
constexpr MEMBER_INFO outline_members[] = {i4, i8, flag, i4, i32, list(StoredClass::chop_point)};
constexpr MEMBER_INFO region_members[] = {
    i4, i8, flag, i4, i32, i4, list(StoredClass::clump), list(StoredClass::word_break),
    i16, i16, i32, f32, f32, f32, i32, i32, i32, integer(3), list(StoredClass::text_line), f32, integer(1), i8,
    f32, f32, i32, i32, f32, f32, i32, list(StoredClass::clump)};
constexpr MEMBER_INFO metric_members[] = {f32, i32, f32, f32, f64};
constexpr MEMBER_INFO font_members[] = {
    f32, f32, i32, i32, i32, metric, metric, metric, metric, metric, metric, metric,
    f32, f32, i32, f32, f32, i32, metric, metric, nested(MemberKind::array, StoredClass::metric)};
// Only the slot count is a member. The fonts follow it as objects of their own, see
// TreeWriter::fonts.
constexpr MEMBER_INFO font_table_members[] = {i16};

// Indexed by the value of StoredClass, so the order must be that of the enumerators: box is 2
// there and has to be entry 2 here, as nested members refer to it by that number.
constexpr CLASS_INFO classes[] = {
    point_members, float_point_members, box_members, colour_members, chop_point_members, choice_members,
    candidate_members, clump_members, word_members, word_break_members, bezier_members, spline_members,
    text_line_members, outline_members, region_members, metric_members, font_members, font_table_members};
// clang-format on

}  // namespace

ClassTable outline_file_classes() { return classes; }

}  // namespace zelk
