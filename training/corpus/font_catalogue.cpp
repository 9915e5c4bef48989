/*
 * Expands tables of font families into the flat list of entries that the glyph sampler draws from.
 * A row holds what the faces of one stem have in common, and entries_of makes one entry from each
 * of its endings, in the order of the table. font_catalogue picks the tables for a set and, for
 * receipts, filters one and appends another. The tables are constant and each call builds a new
 * list, so a caller may change what it gets.
 */
#include "training/corpus/font_catalogue.h"

#include <algorithm>
#include <iterator>
#include <span>
#include <sstream>
#include <string_view>

namespace zelk::training {
namespace {

// A file name is the stem and one of the endings; "." is the empty ending. The body face comes first.
struct Faces {
  // Several rows may carry the same family, where its files have different stems or genres. The
  // text has to match to the letter for them to count as one family.
  std::string_view family;
  // Belongs to the row, not to the family: EBGaramond12 is `book` and CormorantGaramond `serif`,
  // though both are Garamond. The sampler gives a `book` face a weight of 2 and a `serif` face 1.
  Genre genre;
  // Taken whole, so it may contain a space, as "Courier Prime" does. It may also stand in several
  // rows: "cmun" begins the names of roman, sans and typewriter faces alike.
  std::string_view stem;
  // Separated by spaces, so no ending can contain one. A hyphen or underscore before the style is
  // part of the ending, since nothing is put between it and the stem.
  std::string_view endings;
};

// Lists that many rows share. Their order matters: whatever comes first is marked as the body
// face, which the sampler draws three times as often as another face of the same genre.
constexpr std::string_view four = "-Regular -Italic -Bold -BoldItalic";
constexpr std::string_view three = "-Regular -Italic -Bold";
constexpr std::string_view two = "-Regular -Bold";
constexpr std::string_view roman_four = "-Roman -Italic -Bold -BoldItalic";
// The full stop stands for a file named by the stem alone, as an empty ending could not be read
// from a list split at spaces. QTBasker thus gives QTBasker, QTBasker-Italic and QTBasker-Bold.
constexpr std::string_view bare_three = ". -Italic -Bold";
// Apart from `four` because fonts are looked up by their exact file name, in which case counts.
constexpr std::string_view lower_four = "-regular -italic -bold -bolditalic";

using enum Genre;

// The order of rows is the order of the entries, and the sampler draws a font by its index.
// Adding, moving or removing a row can therefore change which face a given seed and index produce.
constexpr Faces training_faces[] = {
    {"Old Standard", book, "OldStandard", three},
    {"Theano Modern", book, "TheanoModern", two},
    {"Theano Old Style", book, "TheanoOldStyle", two},
    {"Theano Didot", book, "TheanoDidot", two},
    {"Computer Modern", book, "cmun", "rm ti bx bi rb"},
    {"Computer Modern", book, "NewCM10", "-Book -BookItalic"},
    {"Computer Modern", book, "NewCM08", "-Book -Italic"},
    {"Century", book, "C059", "-Roman -Italic -Bold -BdIta"},
    {"Century", book, "texgyreschola", "-regular -italic"},
    {"Century", book, "QTSchoolCentury", bare_three},
    {"Bookman", book, "texgyrebonum", lower_four},
    {"Bookman", book, "QTBookmann", bare_three},
    {"Baskerville", book, "Baskervaldx", "-Reg -Ita -Bol -BolIta"},
    {"Baskerville", book, "BaskervilleF", three},
    {"Baskerville", book, "LibreBaskerville", three},
    {"Baskerville", book, "QTBasker", bare_three},
    {"Caslon", book, "LibreCaslonText", three},
    {"Caslon", book, "QTCaslan", bare_three},
    {"Fell", book, "IMFeEN", "rm28P it28P"},
    {"Garamond", book, "EBGaramond12", "-Regular -Italic"},
    {"Garamond", book, "EBGaramond08", "-Regular -Italic"},
    {"Garamond", book, "GaramondLibre", four},
    {"Garamond", book, "QTGaromand", bare_three},
    {"Garamond", serif, "CormorantGaramond", "-Medium -Bold -MediumItalic"},
    {"Bembo", book, "fbb", four},
    {"Bembo", book, "ETbb", three},
    {"Bodoni", book, "LibreBodoni", four},
    {"Bodoni", serif, "GFSBodoni", ". It Bold"},
    {"Bodoni", serif, "QTBodini", bare_three},
    {"Goudy", book, "GoudyBookletter1911", "."},
    {"Goudy", book, "QTOldGoudy", bare_three},
    {"Fanwood", book, "FanwoodText", ". -Italic"},
    {"Junicode", book, "JunicodeTwoBeta", "-Regular -Italic -Bold -Condensed -ExpandedMedium"},
    {"Coelacanth", serif, "Coelacanth", ". Italic Bold"},
    {"Ibarra", book, "IbarraRealNova", three},
    {"Times", book, "NimbusRoman", four},
    {"Times", book, "LiberationSerif", four},
    {"Times", book, "texgyretermes", lower_four},
    {"Palatino", serif, "Domitian", roman_four},
    {"Times", serif, "STIX", four},
    {"Times", serif, "STIXTwoText", four},
    {"Palatino", book, "texgyrepagella", lower_four},
    {"Palatino", serif, "KpRoman", "-Regular -Italic -Bold -Light"},
    {"Libertine", book, "LinLibertine_", "R RI RB RBI RZ"},
    {"Utopia", serif, "Erewhon", four},
    {"Utopia", serif, "LinguisticsPro", three},
    {"Caladea", serif, "Caladea", four},
    {"Clara", serif, "clara", "r i b"},
    {"Playfair", serif, "PlayfairDisplay", "-Regular -Italic -Bold -Black"},
    {"Merriweather", serif, "Merriweather", "-Regular -Italic -Bold -Light"},
    {"Alegreya", serif, "Alegreya", three},
    {"Source Serif", serif, "SourceSerifPro", "-Regular -RegularIt -Bold -Light -Black"},
    {"Noto Serif", serif, "NotoSerif", four},
    {"DejaVu Serif", serif, "DejaVuSerif", ". -Italic -Bold Condensed Condensed-Bold"},
    {"Plex Serif", serif, "IBMPlexSerif", three},
    {"Roboto Serif", serif, "RobotoSerif", "-Regular _Condensed-Regular"},
    {"Poltawski", serif, "antpolt", "-regular -italic -bold cond-regular"},
    {"Concrete", serif, "cmuno", "rm ti bx"},
    {"Bitter", serif, "Bitter", three},
    {"Arvo", serif, "Arvo", three},
    {"Berenis", serif, "ybd", "r ri b"},
    {"Accanthis", serif, "AccanthisADFStdNo3", three},
    {"Venturis", serif, "yvo", "r8a ri8a b8a"},
    {"Romande", serif, "yrd", "r8a ri8a d8a"},
    {"Weise", serif, "QTWeise", bare_three},
    {"Korrin", serif, "QTKorrin", "."},
    {"Helvetica", sans, "NimbusSans", four},
    {"Helvetica", sans, "texgyreheros", "-regular -bold cn-regular cn-bold cn-italic"},
    {"Helvetica", sans, "QTHelvet", "Cnd Cnd-Light Cnd-Black -Black"},
    {"Liberation Sans", sans, "LiberationSans", four},
    {"Carlito", sans, "Carlito", four},
    {"DejaVu Sans", sans, "DejaVuSans", ". -Oblique -Bold Condensed Condensed-Bold"},
    {"Open Sans", sans, "OpenSans", "-Regular -Italic -Bold -Light -ExtraBold -CondBold -CondLight"},
    {"Noto Sans", sans, "NotoSans", three},
    {"Franklin", sans, "LibreFranklin", "-Regular -Italic -Bold -Light -Black"},
    {"Source Sans", sans, "SourceSansPro", "-Regular -RegularIt -Bold -Light"},
    {"Roboto", sans, "Roboto", "-Regular -Italic -Bold -Light Condensed-Regular Condensed-Bold"},
    {"Plex Sans", sans, "IBMPlexSans", "-Regular -Italic -Bold Condensed-Regular"},
    {"Fira Sans", sans, "FiraSans", three},
    {"Avant Garde", sans, "texgyreadventor", lower_four},
    {"Future", sans, "QTFuture", ". -Italic"},
    {"Gillius", sans, "GilliusADF", "-Regular -Italic -Bold Cond-Regular"},
    {"Universalis", sans, "UniversalisADFStd", "-Regular -Italic -Bold -Cond -BoldCond"},
    {"Archivo", sans, "Archiv0", three},
    {"Chivo", sans, "Chivo", "-Regular -Light -Bold"},
    {"Montserrat", sans, "Montserrat", two},
    {"Oswald", sans, "0swald", "-Regular -Light -Bold"},
    {"Cuprum", sans, "Cuprum", four},
    {"Nunito", sans, "Nunito", four},
    {"Inria Sans", sans, "InriaSans", four},
    {"Cabin", sans, "CabinCondensed", "-RegularCondensed -BoldCondensed"},
    {"Kurier", sans, "KurierCond", "-Regular -Bold"},
    {"Biolinum", sans, "LinBiolinum_", "R RI RB"},
    {"Optimum", sans, "QTOptimum", bare_three},
    {"Eurotype", sans, "QTEurotype", ". -Bold"},
    {"Computer Modern Sans", sans, "cmun", "ss si sx"},
    {"Courier", typewriter, "NimbusMonoPS", four},
    {"Courier", typewriter, "texgyrecursor", "-regular -italic -bold"},
    {"Courier", typewriter, "Courier10PitchBT", roman_four},
    {"Courier", typewriter, "Courier Prime", "."},
    {"Courier", typewriter, "zco", "-Light -Regular"},
    {"Liberation Mono", typewriter, "LiberationMono", three},
    {"Computer Modern Typewriter", typewriter, "cmun", "tt tb btl vt"},
    {"UM Typewriter", typewriter, "UMTypewriter", two},
    {"Letter Gothic", typewriter, "QTLetterGoth", bare_three},
    {"Pristine", typewriter, "QTPristine", bare_three},
    {"DejaVu Mono", typewriter, "DejaVuSansMono", ". -Bold"},
    {"Go Mono", typewriter, "GoMono", two},
    {"Inconsolata", typewriter, "Inconsolatazi4", two},
    {"Plex Mono", typewriter, "IBMPlexMono", two},
    {"Roboto Mono", typewriter, "RobotoMono", two},
    {"Cascadia", typewriter, "CascadiaCod3", two},
};

// These entries are returned only for the held-out set, so a family listed here must not have a
// row in the training table. Stems can end in the middle of a name: "PT" with "S55F" gives PTS55F.
constexpr Faces held_out_faces[] = {
    {"Charter", book, "XCharter", roman_four},
    {"Charter", serif, "CharisSIL", three},
    {"Crimson", book, "Crimson", roman_four},
    {"Crimson", book, "Cochineal", roman_four},
    {"Gentium", serif, "GentiumPlus", four},
    {"Spectral", serif, "Spectral", three},
    {"PT Serif", serif, "PTF", "55F 56F 75F 76F"},
    {"PT Sans", sans, "PT", "S55F S56F S75F N57F"},
    {"Lato", sans, "Lato", four},
    {"Anonymous", typewriter, "AnonymousPro", three},
};

// What the printers of tills have in their memories looks like the screens of the same years.
constexpr Faces dotted_faces[] = {
    {"VGA", dots, "Px_IBM_", "VGA8 VGA9 EGA9 ISO9 BIOS-2y PS2thin4"},
    {"Other PCs", dots, "Px_", "Verite_9x16 PhoenixEGA_8x14 TandyNew_Mono Wyse700a-2y AmstradPC1512-2y"},
    {"Portable PCs", dots, "Px_", "ToshibaLCD_8x16 CompaqThin_8x16 Kaypro2k-2y"},
    {"Dot Gothic", dots, "DotGothic16", "-Regular"},
    {"Terminus", dots, "TerminusTTF", "-4.46.0"},
};

// Takes a span so that tables of different lengths can share it. The entries own copies of their
// strings and do not point into the table.
std::vector<FontEntry> entries_of(std::span<const Faces> table) {
  std::vector<FontEntry> entries;
  for (const Faces& faces : table) {
    // Reading with >> splits at any run of blanks and yields no empty words, so a row with no
    // endings would give no entries.
    std::istringstream endings{std::string(faces.endings)};
    bool is_first = true;
    // The flag is cleared in the loop's step, after the first entry has been stored. It starts
    // anew for each row, so a family with three rows has three body faces.
    for (std::string ending; endings >> ending; is_first = false) {
      // For the stem "GFSBodoni" and the endings ". It Bold" this gives GFSBodoni, the body face,
      // then GFSBodoniIt and GFSBodoniBold.
      entries.push_back({.name = std::string(faces.stem) + (ending == "." ? "" : ending),
                         .family = std::string(faces.family),
                         .genre = faces.genre,
                         .is_body_face = is_first,
                         .ascii_only = faces.stem.starts_with("QT") || faces.stem == "Coelacanth"});
    }
  }
  return entries;
}

}  // namespace

// The tests run from the narrowest case to the widest: held-out faces never meet the training
// table, and receipts start from the complete training list.
std::vector<FontEntry> font_catalogue(FontSet set) {
  if (set == FontSet::held_out) return entries_of(held_out_faces);
  std::vector<FontEntry> entries = entries_of(training_faces);
  if (set == FontSet::training) return entries;
  // Leaves the sans and typewriter faces, with the body-face marks they already have. This has to
  // come before the dotted faces are added, since their genre is `dots` and the filter would
  // remove them again.
  std::erase_if(entries, [](const FontEntry& font) { return font.genre != sans && font.genre != typewriter; });
  std::ranges::copy(entries_of(dotted_faces), std::back_inserter(entries));
  return entries;
}

}  // namespace zelk::training
