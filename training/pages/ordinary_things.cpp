/*
 * Makes a test page from fixed lines: those of one language and the codes and signs that all
 * languages share. Figures and capitals are filled in, the lines are shuffled, and render_page
 * prints them in a random font, size and state of wear. One Random seeded by the caller makes the
 * choices in a fixed order, so a new line or draw gives other pages for the same seeds.
 */
#include "training/pages/ordinary_things.h"

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>

#include "training/corpus/random.h"
#include "training/pages/page_design.h"

namespace zelk::training {
namespace {

// A line each. # is any figure but 0, and * any capital.
constexpr std::u16string_view codes_and_signs[] = {
    u"**# #**, *#*0#*, ##**-####/*, v#.##.#, 192.168.1##.##",
    u"0x#a#f, ref. *#*#*#*, https://example.org/s#/list?id=###",
    u"≥ ##, ≤ #.#, ± 0.#, # × ##, < ##, –# °C, ## %, # ‰",
    u"H2O, CO2, NaCl, # l/min, ## km/h, #½, ¾",
    u"##:##, #.#.20##, ##/###, ##–###, (##, ##), No. ###",
    u"Part #.###.##: #,###.## and ###.##",
};

// The span only points at the lines, so they have to live as long as the table; the arrays below
// do, being constants of the namespace.
struct Things {
  LANGUAGES language;
  std::span<const std::u16string_view> lines;
};

// Names full of n, m, r and i stand close together, and I. and II. follow them. In ##. ## a full
// stop parts two numbers, where a lost space would make one decimal number of them.
constexpr std::u16string_view english[] = {u"Nina, Dana and Jenna Harmon met Enid Burns in Vienna.",
                                           u"Hanna I. was the sister of Martin II. and of Donna V.",
                                           u"It ended # to ##. ## people stayed until 1#. 2# left before.",
                                           u"See vol. I, no. #, pp. ##–###, ch. II, fig. ##a."};
// Abbreviations here hold spaces, as in z. B., and a full stop can also stand inside a time, such
// as 14.25.
constexpr std::u16string_view german[] = {u"Nina und Arne Horn trafen Jens Irmer in Sinzig.",
                                          u"Vgl. Abs. #, S. ## f., Bd. II, Nr. ###, z. B. § ## a.",
                                          u"Um 1#.## Uhr waren es # °C. ## Gäste kamen."};
// Vannes and Cannes differ in one letter, so a reading that prefers one of them shows in the
// other.
constexpr std::u16string_view french[] = {u"Sa sœur et Manon Garnier ont mis deux œufs dans un bœuf.",
                                          u"François, Inès et Anne Marin vont à Vannes et à Cannes.",
                                          u"Voir art. ##, al. #, t. II, p. ###, n° # et l’œuvre du chœur."};
constexpr std::u16string_view spanish[] = {u"Nina Marín y Ana Jaén viven en Trujillo.",
                                           u"Véase el art. #, núm. ##, pág. ###, t. II, cap. IX."};
// S.p.A. and S.r.l. mix capitals and small letters between full stops, which must not pass for
// ends of sentences.
constexpr std::u16string_view italian[] = {u"Anna Marini e Dina Renna sono di Ravenna.",
                                           u"Cfr. art. #, n. ##, pag. ###, vol. II, S.p.A. e S.r.l."};
constexpr std::u16string_view polish[] = {u"Anna Renk i Jan Marny mieszkają w Chojnie.",
                                          u"Por. art. # ust. # pkt ##, s. ###, t. II, ul. Długa ##a."};
// Much of this is single letters and short abbreviations between figures, with no whole word
// beside them to lean on.
constexpr std::u16string_view russian[] = {u"Согласно ст. ## закона и п. # ст. ### дело закрыто.",
                                           u"Оп. #, л. ##, т. II, гл. #, см. также с. ###.",
                                           u"Анна Попова и Иван Носов живут в Орске."};
constexpr std::u16string_view ukrainian[] = {u"Згідно зі ст. ## закону та п. # ст. ### справу закрито.",
                                             u"Оп. #, т. II, с. ###, розд. #, XIX ст.",
                                             u"Ганна Попович та Іван Носенко живуть у Сумах."};
// Single letters before a bracket number the items, and one follows a figure directly, as in 5α.
constexpr std::u16string_view greek[] = {u"α) η απόφαση, β) το άρθρο #α του νόμου, γ) η σελ. ##.",
                                         u"Η Άννα Νίκου και ο Ιάσων Παππάς μένουν στη Νάξο."};

// A new language needs its lines above and a row here; without the row things_page throws.
constexpr Things things[] = {
    {LANGUAGES::english, english}, {LANGUAGES::german, german},       {LANGUAGES::french, french},
    {LANGUAGES::spanish, spanish}, {LANGUAGES::italian, italian},     {LANGUAGES::polish, polish},
    {LANGUAGES::russian, russian}, {LANGUAGES::ukrainian, ukrainian}, {LANGUAGES::greek, greek},
};

// Each mark has a draw of its own, so ## gives 11 to 99 but no number with a 0, and **# #** may
// become KD7 4QT. Zeros written in the line stay.
std::u16string filled_in(std::u16string_view line, Random& random) {
  std::u16string text(line);
  for (char16_t& c : text) {
    if (c == u'#') c = random.pick(std::u16string_view(u"123456789"));
    if (c == u'*') c = random.pick(std::u16string_view(u"ABCDEFGHIJKLMNOPQRSTUVWXYZ"));
  }
  return text;
}

}  // namespace

RenderedPage things_page(LANGUAGES language, const std::vector<FontEntry>& fonts, std::uint64_t seed, float severity) {
  constexpr int copies = 3;  // each with other figures
  const auto own = std::ranges::find(things, language, &Things::language);
  if (own == std::end(things)) throw std::runtime_error("there are no ordinary things in this language");
  Random random(seed, 0);
  std::vector<std::u16string> lines;
  // English has four lines and shares six, so its page has 30. A line without marks comes three
  // times unchanged.
  for (int copy = 0; copy < copies; ++copy) {
    for (const std::u16string_view line : own->lines) lines.push_back(filled_in(line, random));
    for (const std::u16string_view line : codes_and_signs) lines.push_back(filled_in(line, random));
  }
  std::u16string text;
  // Shuffled once all copies are filled in, so that copies of a line do not stand in three like
  // blocks.
  random.shuffle(lines);
  for (const std::u16string& line : lines) text += line + u'\n';
  // The fields are evaluated in the order written, so font, size and wear are drawn in that order.
  // The 45 is the em in pixels, that of 10.8 points at the default 300 dpi, amid the 37.5 to 50
  // that the sizes give. Width and height stay 0, so the page fits its text.
  return render_page(text, {.font = random.pick(fonts).name,
                            .points = random.uniform(9, 12),
                            .degradation = random_degradation(random, 45, severity),
                            .seed = seed});
}

}  // namespace zelk::training
