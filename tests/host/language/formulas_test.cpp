#include "host/language/formulas.h"

#include <gmock/gmock.h>

#include "host/language/utf8.h"

namespace zelk {
namespace {

TEST(Formulas, AreMadeOfElements) {
  for (const std::u16string_view formula :
       {u"H2O", u"NaCl", u"Ca(OH)2", u"K4[Fe(CN)6]", u"2H2SO4", u"Cu2+", u"SO42-", u"Mn02"}) {
    EXPECT_TRUE(is_formula(formula)) << to_utf8(formula);
  }
  for (const std::u16string_view other :
       {u"", u"2", u"CO", u"Co", u"B12", u"MyToto", u"HTML5", u"AICI3", u"Ca(OH2", u"Ca)OH(2", u"He-"}) {
    EXPECT_FALSE(is_formula(other)) << to_utf8(other);
  }
}

TEST(Formulas, StandBetweenMarks) {
  const std::pair<std::u16string_view, std::u16string_view> cases[] = {{u"(CO2),", u"(CO2)"},
                                                                       {u"(CaO und", u"CaO"},
                                                                       {u"Ca2+.", u"Ca2+"},
                                                                       {u"CO2-neutral", u"CO2"},
                                                                       {u"Fe(OH)3:", u"Fe(OH)3"}};
  for (const auto& [text, part] : cases) EXPECT_EQ(formula_like_part(text, 2), part) << to_utf8(text);
}

TEST(Formulas, ChargesTellHowManyChlorineAtomsASaltHas) {
  EXPECT_THAT(salts_of_chlorine(), testing::IsSupersetOf({u"HCl", u"CaCl2", u"FeCl2", u"FeCl3", u"NaClO3"}));
}

}  // namespace
}  // namespace zelk
