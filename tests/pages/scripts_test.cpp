// One small page for each script group, in a family that no classifier was trained on.
#include <gmock/gmock.h>

#include "host/language/utf8.h"
#include "reader/mending/mending.h"
#include "tests/pages/read_page.h"

namespace zelk::test {
namespace {

struct ScriptSample {
  const char* name;
  LanguageSet languages;
  std::u16string_view text;
  const char* font = "Lato-Regular";
  float tracking = 0;
  float points = 11;
};

RenderedPage page_of(const ScriptSample& sample, std::u16string_view text) {
  return render_page(text, {.font = sample.font, .points = sample.points, .width = 1300, .tracking = sample.tracking});
}

const ScriptSample script_samples[] = {
    {"Italian",
     {LANGUAGES::italian},
     u"Ciò che più colpisce, all’arrivo, è la città vecchia. Così, dopo il caffè, andammo al porto, però la nave era "
     u"già "
     u"partita. Lunedì, forse, ci sarà più fortuna."},
    // No dictionary helps with names.
    {"SpanishNames",
     {LANGUAGES::spanish},
     u"La señora Núñez viajó de Logroño a Peñíscola con Íñigo Ibáñez, Begoña Muñiz y el niño de los Ordóñez.",
     "PTS55F"},
    // "s/n" may pass for "sin".
    {"SpanishAddress",
     {LANGUAGES::spanish},
     u"Calle Mayor, s/n, Madrid. Avenida del Sol, s/n, Toledo. El coche iba a 90 km/h.",
     "LiberationSans-Regular"},
    {"Polish",
     {LANGUAGES::polish},
     u"Późną jesienią, gdy słońce świeci już krótko, żółte liście leżą na ścieżce. Dziadek mówił, że zimą jezioro "
     u"zamarza, więc łodzie trzeba wyciągnąć wcześniej."},
    {"Romanian",
     {LANGUAGES::romanian},
     u"Dimineața, când piața se deschide, țăranii își așază coșurile lângă școală. Șoferul oprește, cumpără pâine și "
     u"brânză, apoi pleacă în oraș."},
    {"Turkish",
     {LANGUAGES::turkish},
     u"İstanbul sabahları, güneş doğarken, balıkçılar ağlarını toplar. Işıklar söner, çocuklar okula gider, yaşlı "
     u"adam ise sıcak çayını içer."},
    {"TurkishBill", {LANGUAGES::turkish}, u"Ekmek ₺2,74, peynir ₺391,22 ve süt 50,75₺, toplam 444,71 ₺.", "DejaVuSans"},
    // Its words stay words when "rı" is taken for a broken "n".
    {"TurkishWithSerifs",
     {LANGUAGES::turkish},
     u"Bütün planları yarın hazırlar. Çocuklar sabah kapıları açar, yaşlı adam ayrıca şarkıları söyler.",
     "LiberationSerif-Regular"},
    {"DanishSetTight",
     {LANGUAGES::danish},
     u"Det kan være, at de fleste bjælker i væggen er svære at læse. Så bæres træerne væk.",
     "PTS55F",
     -0.04f},
    {"Slovak",
     {LANGUAGES::slovak},
     u"Treba vyčistiť výber a uložiť zmeny. Chcem ďalej čítať, keď budeš mať čas, a odpoveď je ľahká."},
    // The "y" of "byť" touches the "t", whose caron stands apart.
    {"SlovakSetTight",
     {LANGUAGES::slovak},
     u"Môže to byť aj inak, ale musí to byť zadané. Tento účet mohol byť pridelený a môže byť prázdny.",
     "LiberationSerif-Bold",
     -0.02f},
    {"Latvian",
     {LANGUAGES::latvian},
     u"Vakarā, kad saule jau rietēja, ģimene sēdēja pie upes. Bērni ķēra zivis, māte lasīja žurnālu, bet kaimiņš "
     u"ļoti klusi stāstīja par jūru."},
    {"Greek",
     {LANGUAGES::greek},
     u"Το πρωί, όταν ανοίγει η αγορά, οι ψαράδες φέρνουν τα δίχτυα τους στο λιμάνι. Ένας γέρος, ο Θανάσης, "
     u"διαβάζει εφημερίδα και ξέρει όλα τα νέα του χωριού."},
    // Its first line has one height of letters only.
    {"GreekTypewritten",
     {LANGUAGES::greek},
     u"προτιμώμενη εφαρμογή για τον δοσμένο τύπο θα ξεκινήσει με την εισαγωγή στα μέσα που",
     "DejaVuSansMono"},
    {"GreekSemicolons",
     {LANGUAGES::greek},
     u"Το πρωί ανοίγει η αγορά· οι ψαράδες φέρνουν τα δίχτυα τους στο λιμάνι. Δεν είναι εύκολα· είναι όμως ωραία.",
     "C059-Roman"},
    {"BulgarianWithZeros",
     {LANGUAGES::bulgarian},
     u"Изходният код е 0, освен когато е дадена друга стойност. Ако числото е 0, нищо не се променя. Размерът е 0",
     "C059-Roman"},
    // Its capitals made of stems are whole letters.
    {"BulgarianWithStems",
     {LANGUAGES::bulgarian},
     u"Ще дойда утре. Шаблонът също е готов. Широчината на листа ще се провери. Щом чуете звънеца, влезте също така. "
     u"Сървърът за LDAP не отговори.",
     "C059-Roman"},
    // The foot of a "Д" looks like a comma.
    {"BulgarianBold",
     {LANGUAGES::bulgarian},
     u"Дяченко, Демченко, Добрев, Динев, Денис, Дрогобич, Добрич, Десислава, Драганов, НДС 116, Демчук, Дупница, "
     u"Динев.",
     "C059-Bold",
     0,
     9},
    // Its "к" touches the letter after it.
    {"RussianSetTight",
     {LANGUAGES::russian},
     u"Он также сказал, что Кливленд далеко. Скажи, как же так вышло. Кликните здесь.",
     "LiberationSans-Regular",
     -0.02f},
    // Only its figures show that these letters are capitals.
    {"RussianWithNumbers",
     {LANGUAGES::russian},
     u"ИНН 7707083895, КПП 773601005, БИК 044525225",
     "LiberationSerif-Italic"},
    // The serifs of its numerals nearly touch.
    {"RussianWithNumerals",
     {LANGUAGES::russian},
     u"I. Общие положения вступают в силу. II. Особые условия действуют до конца года. III. Заключение печатается "
     u"отдельно.",
     "C059-Italic"},
    // "ѝ" is a word, but not "й", which only names the letter.
    {"BulgarianWithGraveAccents",
     {LANGUAGES::bulgarian},
     u"Майка ѝ дойде с влака в неделя. Той ѝ даде своята книга, а буквата й е в края ѝ.",
     "PTS55F"},
    {"RussianWithNumeroSigns",
     {LANGUAGES::russian},
     u"Счёт № 5 оплачен вчера. Дом № 17 стоит у реки, а поезд № 234 уже ушёл.",
     "DejaVuSans"},
    // The list knows the acronyms of the language. The others are Latin, although their letters look Cyrillic too.
    {"BulgarianWithAcronyms",
     {LANGUAGES::bulgarian},
     u"Хората от НАТО и МВР получиха документа по HTTP вчера сутринта, а заявката с GROUP BY още не е готова."},
    {"BulgarianWithCodes",
     {LANGUAGES::bulgarian},
     u"Ключът „-p“ е като „-c“ и важи за файловете „xx01“ и „xx02“, ако числото е под 0x37 или друго."},
    {"UkrainianBill", {LANGUAGES::ukrainian}, u"Хліб коштує 45,50 ₴, а молоко 89,00 ₴, разом ₴134,50.", "DejaVuSans"},
    // A dot of the last "ї" leans over the stop.
    {"UkrainianItalic",
     {LANGUAGES::ukrainian},
     u"Він змінив частоту дискретизації. Книга лежить на станції. Сестра поїхала до Австрії.",
     "LiberationSans-Italic"},
    // Papers quote English whatever their language. No other language is named for these words.
    {"UkrainianWithEnglishSentences",
     {LANGUAGES::ukrainian},
     u"Рахунок надіслано вчора. William, if you can, please pay the sum by May. See pp. 4 and 7 of Ref. PA-5467/84. "
     u"Решту грошей отримаємо в листопаді.",
     "LiberationSerif-Regular"},
    // Its capital "І" has the shape of an l.
    {"UkrainianWithoutSerifs",
     {LANGUAGES::ukrainian},
     u"Лист надіслав Іван. І це все, що ми знаємо. Ілля та Ірина ще не відповіли. І він теж чекає. Інші вже тут.",
     "LiberationSans-Regular"},
    {"RussianWithEnglish",
     {LANGUAGES::english, LANGUAGES::russian},
     u"НОВЫЙ ПОРЯДОК РАБОТЫ ОТДЕЛА ПРОДАЖ\nУтром, когда на улице ещё темно, сосед включает свой компьютер. Программа "
     u"Microsoft Office открывает "
     u"файл по протоколу TCP, а он пьёт чай с молоком и ждёт. Через 30 минут этот отчёт будет у нас."},
};

class Scripts : public testing::TestWithParam<ScriptSample> {};

TEST_P(Scripts, ASmallPageIsRead) {
  constexpr int max_errors = 1;
  const RenderedPage printed = page_of(GetParam(), GetParam().text);
  const std::unique_ptr<CPage> page = load(bilevel_scan(printed), GetParam().languages);
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  reader::mend(*page, {});
  EXPECT_LE(training::edit_distance(text_of(*page), printed.text()), max_errors) << to_utf8(text_of(*page));
}

TEST_P(Scripts, TurnedPagesComeUpright) {
  std::u16string text;
  for (int copy = 0; copy < 2; ++copy) text.append(GetParam().text).append(u" ");
  const CImage upright = bilevel_scan(page_of(GetParam(), text));
  for (const IMG_ROTATE turn : {IMG_ROTATE::none, IMG_ROTATE::right, IMG_ROTATE::down}) {
    CImage turned;
    turned.RotateImageArea(upright, nullptr, turn);
    PreparedPage page = prepare_page(turned, {.dpi = 300, .straighten = false, .languages = GetParam().languages});
    const PagePoint corner = page.to_input(PagePoint{0, 0});
    EXPECT_EQ(corner.x > 1, turn != IMG_ROTATE::none) << static_cast<int>(turn);
    EXPECT_EQ(corner.y > 1, turn == IMG_ROTATE::down) << static_cast<int>(turn);
  }
}

INSTANTIATE_TEST_SUITE_P(EachGroup, Scripts, testing::ValuesIn(script_samples),
                         [](const auto& sample) { return sample.param.name; });

}  // namespace
}  // namespace zelk::test
