// Whole pages in type families that no classifier was trained on.
#include <gmock/gmock.h>

#include "host/language/utf8.h"
#include "tests/pages/read_page.h"

namespace zelk::test {
namespace {

constexpr double clean_limit = 0.5;  // percent of the characters
constexpr double degraded_limit = 2;

constexpr const char* held_out_fonts[] = {"CharisSIL-Regular", "PTF55F", "Lato-Regular"};

constexpr training::Degradation poor_copy{.ink_spread = 0.3f, .blur = 0.9f, .grain = 0.1f, .patchiness = 0.12f};

constexpr std::u16string_view english =
    u"The school stood at the top of the village, beside a meadow where the children played in summer. Their "
    u"teacher, who had come from the city in 1952, kept bees and knew the name of every bird. On Fridays she took "
    u"the whole class down to the river (a walk of just 20 minutes) to look for frogs. Was there ever a better way "
    u"to learn? Many years later, her pupils still spoke of those quiet afternoons with joy.";
constexpr std::u16string_view french =
    u"Le marché ouvre très tôt, avant même que le soleil éclaire la façade de la mairie. Les pêcheurs déchargent "
    u"leurs caisses, le boulanger prépare déjà sa deuxième fournée et un garçon balaie devant le café. En 1936, la "
    u"ville comptait à peine 800 habitants. Depuis, bien des choses ont changé, mais les voisins se retrouvent "
    u"toujours près de la fontaine, où chacun raconte ce qui lui est arrivé pendant la journée.";
constexpr std::u16string_view german =
    u"Über dem Fluss liegt am frühen Morgen ein dünner Nebel, und die Bäume am Ufer sind kaum zu erkennen. Der alte "
    u"Müller öffnet das große Tor, prüft die Räder und grüßt jeden, der die Straße entlang kommt. Seit 1887 gehört "
    u"die Mühle seiner Familie. Im Frühling bringen die Bauern ihr Getreide, während die Kinder auf der Brücke "
    u"stehen und zählen, wie viele Boote bis zum Abend in die nächste Stadt fahren.";
constexpr std::u16string_view spanish =
    u"Cada mañana, el pequeño tren sube despacio por la montaña y se detiene junto a la estación del pueblo. Allí "
    u"esperan los niños, el médico y una señora que vende pan recién hecho. ¿Quién construyó aquel puente en 1912? "
    u"Nadie lo sabe todavía, aunque el abuelo de María cuenta una historia distinta cada año. Después del último "
    u"túnel aparece el río, y más allá se ven los campos de trigo bajo un cielo azul.";

struct Sample {
  const char* name;
  LanguageSet languages;
  std::u16string text;
};

class Accuracy : public testing::TestWithParam<Sample> {
 protected:
  // Over one page in each of the fonts.
  void expect_error_within(double limit, PageDesign design) {
    std::u16string read;
    std::u16string truth;
    for (const char* font : held_out_fonts) {
      design.font = font;
      const RenderedPage printed = render_page(GetParam().text, design);
      const std::unique_ptr<CPage> page = load(bilevel_scan(printed), GetParam().languages);
      ASSERT_EQ(run_steps(*page), RECERR::ok) << font;
      read += text_of(*page);
      truth += printed.text();
    }
    const double error = error_percent(read, truth);
    RecordProperty("error_percent", std::to_string(error));
    EXPECT_LE(error, limit) << to_utf8(read);
  }
};

TEST_P(Accuracy, OnCleanPages) { expect_error_within(clean_limit, {.width = 1500}); }

TEST_P(Accuracy, OnDegradedPages) {
  expect_error_within(degraded_limit, {.points = 10,
                                       .width = 1400,
                                       .justified = true,
                                       .skew_degrees = 0.6f,
                                       .baseline_jitter = 0.3f,
                                       .degradation = poor_copy,
                                       .specks = 20});
}

INSTANTIATE_TEST_SUITE_P(HeldOutFonts, Accuracy,
                         testing::Values(Sample{"English", {LANGUAGES::english}, std::u16string(english)},
                                         Sample{"French", {LANGUAGES::french}, std::u16string(french)},
                                         Sample{"German", {LANGUAGES::german}, std::u16string(german)},
                                         Sample{"Spanish", {LANGUAGES::spanish}, std::u16string(spanish)},
                                         Sample{"FrenchAndGerman",
                                                {LANGUAGES::french, LANGUAGES::german},
                                                std::u16string(french).append(u"\n").append(german)}),
                         [](const auto& sample) { return sample.param.name; });

}  // namespace
}  // namespace zelk::test
