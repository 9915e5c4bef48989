#include "host/language/mixed_scripts.h"

#include <gtest/gtest.h>

#include <set>

#include "host/language/utf8.h"

namespace zelk {
namespace {

const KnownWords known{.in_latin =
                           [](const std::u16string& word) {
                             return std::set<std::u16string>{u"pay", u"He",   u"a", u"cm", u"on", u"x",
                                                             u"no",  u"name", u"A", u"X",  u"HOT"}
                                 .contains(word);
                           },
                       .in_own_script =
                           [](const std::u16string& word) {
                             return std::set<std::u16string>{u"Не",   u"а",     u"и",        u"с",     u"от",   u"по",
                                                             u"пате", u"За",    u"порт",     u"поїзд", u"ООО",  u"НОТ",
                                                             u"КУРС", u"події", u"στοιχεία", u"το",    u"μόνο", u"στο"}
                                 .contains(word);
                           }};

std::string settled(PrintedText print, LANGUAGES language = LANGUAGES::russian, const KnownWords& words = known) {
  settle_scripts(language, words, print);
  return to_utf8(print.text);
}

std::string settled(std::u16string_view text, LANGUAGES language = LANGUAGES::russian) {
  return settled(PrintedText{.text = std::u16string(text)}, language);
}

// The look-alikes among the words read, which are marked here by \u escapes, are in the wrong script.
TEST(MixedScripts, AreToldByDictionariesTokensAndSentences) {
  const struct {
    std::u16string_view read;
    std::string_view printed;
  } cases[] = {
      // "рау", "РА", "со.ик"
      {u"Please \u0440\u0430\u0443 now", "Please pay now"},
      {u"Ref. \u0420\u0410-5467/84. Дальше", "Ref. PA-5467/84. Дальше"},
      {u"jo@example.\u0441\u043E.\u0438k", "jo@example.co.uk"},
      // "He", "om", "c"
      {u"Write to Hill. He удалось найти", "Write to Hill. Не удалось найти"},
      {u"письмо om друга", "письмо от друга"},
      {u"Audacity c Firefox", "Audacity с Firefox"},
      // "р", and "no" for "по"
      {u"адрес site.com/\u0440/download тут", "адрес site.com/p/download тут"},
      {u"спросить no телефону", "спросить по телефону"},
      {u"поле name пусто", "поле name пусто"},
      // "Х,У"
      {u"по осям \u0425,\u0423 и", "по осям X,Y и"},
      {u"дом А. \u0425. Петрова", "дом А. Х. Петрова"},
      {u"от X. Петрова, \u0410. Smith и фирмы A.E.", "от Х. Петрова, A. Smith и фирмы А.Е."},
      {u"новый Firefox X. Дальше", "новый Firefox X. Дальше"},
      // "срр", "НЕХ8", "С", "ОС", "а" and "е"
      {u"в .\u0441\u0440\u0440 и \u041D\u0415\u04258 на \u0421++", "в .cpp и HEX8 на C++"},
      {u"под OS/\u041E\u0421 с ключом -d, -\u0430 и -\u0435, но", "под OS/OC с ключом -d, -a и -e, но"},
      // "a"
      {u"суффикс -\u0061 или", "суффикс -а или"},
      // "a"
      {u"окно Firefox-\u0061 или „Firefox“-\u0061 будет", "окно Firefox-а или „Firefox“-а будет"},
      // "МАС", "HT" and "HOT"
      {u"адрес \u041C\u0410\u0421 USB и ЛИФТ HT готов", "адрес MAC USB и ЛИФТ НТ готов"},
      {u"ЛИФТ USB HOT ГОТОВ", "ЛИФТ USB НОТ ГОТОВ"},
      // "OKTMO" and "ТСР"
      {u"ООО Дом, \u004F\u004B\u0054\u004D\u004F 45398000, порт \u0422\u0421\u0420 8080",
       "ООО Дом, ОКТМО 45398000, порт TCP 8080"},
      // The word search took its rings for zeros.
      {u"ООО Дом, 0KTM0 45398000, порт COM0", "ООО Дом, ОКТМО 45398000, порт COM0"},
      // "НОТ"
      {u"Buy good soup. \u041D\u041E\u0422 TOMATO", "Buy good soup. HOT TOMATO"},
  };
  for (const auto& [read, printed] : cases) EXPECT_EQ(settled(read), printed);
  EXPECT_EQ(settled(u"άξονες X,Ψ", LANGUAGES::greek), "άξονες Χ,Ψ");
}

// A word that the other script knows is no reason to doubt what is printed.
TEST(MixedScripts, ShortWordsStayAsPrinted) {
  const struct {
    LANGUAGES language;
    std::u16string_view read;
    std::string_view printed;
  } cases[] = {
      {LANGUAGES::russian, u"Согласно ст. 12 закона и оп. 4 фонда", "Согласно ст. 12 закона и оп. 4 фонда"},
      {LANGUAGES::russian, u"дом 12, \u0061/я 9", "дом 12, а/я 9"},
      {LANGUAGES::russian, u"Содержание О2 в воздухе", "Содержание О2 в воздухе"},
      // "Н2О", "СО2" and "С"
      {LANGUAGES::russian, u"\u041D2\u041E, \u0421\u041E2, NaCl при 5 °\u0441 и 83 cm",
       "H2O, CO2, NaCl при 5 °C и 83 cm"},
      // "МВ"
      {LANGUAGES::russian, u"Размер 512 \u041C\u0412, \u041C\u0412 12", "Размер 512 MB, МВ 12"},
      // "х", "у"
      {LANGUAGES::russian, u"если \u0445 ≤ 5, \u0443 > 3", "если x ≤ 5, y > 3"},
      {LANGUAGES::greek, u"α) η αίτηση, άρθρο 3α του νόμου, άξονα x του",
       "α) η αίτηση, άρθρο 3α του νόμου, άξονα x του"},
      {LANGUAGES::greek, u"όταν το ρΗ είναι 7", "όταν το pH είναι 7"},
      // "І"
      {LANGUAGES::ukrainian, u"Роман \u0406. був батьком. \u0406 він, \u0406. О. Ткач, XIX ст.",
       "Роман I. був батьком. І він, І. О. Ткач, XIX ст."},
      {LANGUAGES::ukrainian, u"ВІЙНА \u0406 МИР", "ВІЙНА І МИР"},
      {LANGUAGES::ukrainian, u"\u0406. Кравець XIV. Ткач \u0425. Гайдук IV. Бондар",
       "I. Кравець XIV. Ткач X. Гайдук IV. Бондар"},
  };
  for (const auto& [language, read, printed] : cases) EXPECT_EQ(settled(read, language), printed);

  // In italics, "ст." looks like "cm.".
  EXPECT_EQ(settled({.text = u"по cm. 12 закона", .is_italic = [](std::size_t) { return true; }}), "по ст. 12 закона");
}

TEST(MixedScripts, FiguresAreToldByTheirCompany) {
  EXPECT_EQ(settled(u"З1 1З.ОЗ 2.З. З, ООО ЗАО З. Петров, 3а 3D"), "31 13.О3 2.3. 3, ООО ЗАО З. Петров, За 3D");
  EXPECT_EQ(settled(u"3 роки, 3, З роки"), "3 роки, 3, 3 роки");
  EXPECT_EQ(settled(u"З7в, 56з, МАЗ500, СаСОЗ"), "37в, 56з, МАЗ500, CaCO3");
  EXPECT_EQ(settled(u"(Ткач 3. К., Гайдук 3.К.) и Бондар О. 3."), "(Ткач З. К., Гайдук З.К.) и Бондар О. З.");
  for (const std::u16string_view numbers :
       {u"1. Ткач О. К. 2. Бондар О. К. 3. Гайдук О. К.", u"Глава 3. О. К. Козак", u"глава 3. О. Козак и его время",
        u"Вариант 3. А. 5 см", u"Пункт А. 3. договора", u"Том 3. М., 1985"})
    EXPECT_EQ(settled(numbers), to_utf8(numbers));
  EXPECT_EQ(settled(u"8зг, 9бб, ббз, 3а, за, 3а, бб77"), "83г, 96б, 66з, 3а, за, 3а, 6677");
  EXPECT_EQ(settled(u"ст. 5 К3пП и 3имин"), "ст. 5 КЗпП и Зимин");
  EXPECT_EQ(settled(u"η 3μηνη προθεσμία, το α3β", LANGUAGES::greek), "η 3μηνη προθεσμία, το α3β");
  const KnownWords ukrainian{.in_latin = [](const std::u16string&) { return false; },
                             .in_own_script = [](const std::u16string& word) { return word == u"З"; }};
  EXPECT_EQ(settled({.text = u"З нами на З роки\nЗ чаєм. З ним"}, LANGUAGES::ukrainian, ukrainian),
            "З нами на 3 роки З чаєм. З ним");
}

// "1с9е-b78З", "65:Зс:27:68", "НРАХЗR", "СН3СООН", "Nа2СО3", "т2" and "a/c"
TEST(MixedScripts, CodesAreLatin) {
  EXPECT_EQ(settled(u"ключ 1\u04419\u0435-b78З и 65:З\u0441:27:68, \u041D\u0420\u0410\u0425ЗR и 978-З-05-335"),
            "ключ 1c9e-b783 и 65:3c:27:68, HPAX3R и 978-3-05-335");
  EXPECT_EQ(settled(u"\u0421\u041D3\u0421\u041E\u041E\u041D и N\u04302\u0421\u041E3"), "CH3COOH и Na2CO3");
  EXPECT_EQ(settled(u"Send list of 5 \u04422 to Hill\nдом, \u0061/\u0063 31"), "Send list of 5 m2 to Hill дом, а/с 31");
}

// What is no formula keeps its letters, and words beside formulas do, too.
TEST(MixedScripts, FormulasAreLatinInAnyText) {
  const struct {
    LANGUAGES language;
    std::u16string_view read;
    std::string_view printed;
  } cases[] = {
      // "С6Н12О6", "Са(ОН)2", "СаО", "СНзСООН", "КМпО4" and "О2"
      {LANGUAGES::russian, u"из \u04216\u041D12\u041E6, \u0421\u0430(\u041E\u041D)2 и \u0421\u0430\u041E",
       "из C6H12O6, Ca(OH)2 и CaO"},
      {LANGUAGES::russian, u"\u0421\u041D\u0437\u0421\u041E\u041E\u041D, \u041A\u041C\u043F\u041E4, \u041E2",
       "CH3COOH, KMnO4, O2"},
      {LANGUAGES::russian, u"В пробе NaCl, CuSO4 и FeCl3\nУ нас H2SO4", "В пробе NaCl, CuSO4 и FeCl3 У нас H2SO4"},
      {LANGUAGES::russian, u"ВУЗ, КрАЗ-255, КУРС2 и ОСАГО, Со всем", "ВУЗ, КрАЗ-255, КУРС2 и ОСАГО, Со всем"},
      // "Η2Ο"
      {LANGUAGES::greek, u"Το νερό \u03972\u039F, NaCl", "Το νερό H2O, NaCl"},
  };
  for (const auto& [language, read, printed] : cases) EXPECT_EQ(settled(read, language), printed);
}

TEST(MixedScripts, OtherReadingsOfTheClassifiersFitTheRestOfTheWord) {
  const auto other_readings_in = [](std::u16string_view text) {
    return [text](std::size_t at) -> std::u16string {
      switch (text[at]) {
        case u'И':
          return u"W";
        case u'в':
          return u"B";
        case u'н':
          return u"Н";
        case u'т':
          return u"ТT";
        case u'к':
          return u"К";
        case u'Ф':
          return u"O0";
        case u'г':
          return u"r";
        case u'r':
          return u"т";
        default:
          return {};
      }
    };
  };
  const std::pair<std::u16string_view, std::string_view> cases[] = {
      {u"Код OнQD, нNтк и 3.9.11-гс5", "Код OHQD, HNTK и 3.9.11-rc5"},
      {u"соль CuSФ4, живуrь из USB2.0-порт", "соль CuSO4, живуть из USB2.0-порт"},
      {u"дом 69г, из 2RкNT на 3 μg", "дом 69г, из 2RKNT на 3 µg"},
      {u"Иванова", "Иванова"},  // no formula of tungsten, barium and holmium
  };
  for (const auto& [read, printed] : cases) {
    EXPECT_EQ(settled({.text = std::u16string(read), .other_readings = other_readings_in(read)}), printed);
  }
}

TEST(MixedScripts, LettersTakeTheAlphabetOfTheirWord) {
  const struct {
    LANGUAGES language;
    std::u16string_view read;
    std::string_view printed;
  } cases[] = {
      // DНСР has three Cyrillic letters, and cepвep five Latin ones.
      {LANGUAGES::russian, u"D\u041D\u0421\u0420-cep\u0432ep", "DHCP-сервер"},
      // In italics, "и" and "т" have the shapes of a u and an m.
      {LANGUAGES::russian, u"do\u0438ble, ge\u043E\u0442etric, \u0438, \u0436\u0443mh\u0436",
       "double, geometric, и, жутhж"},
      {LANGUAGES::ukrainian, u"l\u0432\u0430\u043D, l\u0441\u0442\u043E\u0442\u0430, list", "Іван, Істота, list"},
      // "Тhот"
      {LANGUAGES::bulgarian, u"\u0422h\u043E\u0442", "Thom"},
  };
  for (const auto& [language, read, printed] : cases) EXPECT_EQ(settled(read, language), printed);
}

TEST(MixedScripts, StrokesAmongWordsOfAnotherScriptAreNumerals) {
  EXPECT_EQ(settled(u"Николай ll. и Борис Ill, Illinois"), "Николай II. и Борис III, Illinois");
}

TEST(MixedScripts, RaisedOrLoweredThreesAreFigures) {
  const std::vector<I2BOX> boxes{{0, 0, 9, 20},   {10, 0, 19, 20}, {20, 5, 29, 20}, {30, 0, 35, 11}, {36, 17, 39, 23},
                                 {40, 0, 49, 20}, {50, 5, 59, 20}, {60, 5, 69, 20}, {70, 5, 79, 21}};
  EXPECT_EQ(settled({.text = u"2 тз, воз", .boxes = boxes}), "2 m3, воз");
}

TEST(MixedScripts, WordsKeepToTheSpellingOfTheirLanguage) {
  EXPECT_EQ(settled(u"Їі книга, ії станції й її. Том ІІ", LANGUAGES::ukrainian), "Її книга, її станції й її. Том II");
  EXPECT_EQ(settled(u"моєі надїі компанїї, поізд, поді1 щодня1", LANGUAGES::ukrainian),
            "моєї надії компанії, поїзд, події щодня1");
  EXPECT_EQ(settled(u"кьм нея миньон", LANGUAGES::bulgarian), "към нея миньон");
  EXPECT_EQ(settled(u"кьм в 5 в. до н. з., 2 зт., н. з. склада", LANGUAGES::russian),
            "кьм в 5 в. до н. э., 2 эт., н. з. склада");
}

TEST(MixedScripts, GreekWordsHaveNoLatinLetters) {
  EXPECT_EQ(settled(u"τσ στοlχεία, μσνο στσ σι ίincl", LANGUAGES::greek), "το στοιχεία, μόνο στο σι ίincl");
}

}  // namespace
}  // namespace zelk
