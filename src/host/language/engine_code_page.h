// Code page 21, the numbering behind the engine's character tables and its trained files.
// FROZEN: moving a character here invalidates everything in data/.
#pragma once

#include <array>
#include <stdexcept>
#include <string_view>

namespace zelk {

inline constexpr int engine_code_page_size = 593;

namespace detail {

struct CodeRun {
  int first_code;
  std::u16string_view characters;
};

// Codes below 128 are ASCII. Codes that appear in no run have no single character: the ligatures ft (229), il, li
// and ll (252 to 254), and the alternative Cyrillic forms from 574 on.
inline constexpr CodeRun engine_code_runs[] = {
    {128, u"æÆđĐøØßłŁ"},
    {137, u"⅛¼⅜½⅝¾⅞ðÐþÞıƒ"},
    {150, u"¨˛˚¢£¤¥€§¶"},
    {160, u"¡¿«»©®™°±×÷¬µªº¹²³·•"},
    {180, u"–—‘’”‚†‡…¦−≤≥≠≈√∞←→↑"},
    {200, u"↓■□▪●○♦◊►✓❑❖➢⇒∎′″ſ"},
    {218, u"℅№ħĦŋŊœŒﬀﬁﬂ"},
    {230, u"ﬃﬄ¸“´ˋˇ¯˘ŧŦĸ"},
    {242, u"„‰‹›⅓⅔éèêç"},
    {255, u"ëàáâãäåìíîïñòóôõöùúûüýÿ"},
    {278, u"ÀÁÂÃÄÅÈÉÊË"},
    {291, u"ćĆÌÍÎÏÑÒÓÔÕÖÙÚÛÜÝŸ"},
    {309, u"āĀăĂąĄĉĈċĊďĎēĒĕĔėĖęĘěĚĝĜğĞġĠ"},
    {337, u"čČģĢĥĤĩĨ"},
    {345, u"śŚīĪĭĬįĮİĵĴķĶĺĹļĻľĽŀĿńŃņŅňŇōŌŏŎ"},
    {378, u"şŞőŐŕŔŗŖ"},
    {386, u"ÇřŘŝŜţŢťŤũŨūŪŭŬůŮűŰųŲŵŴŷŶ"},
    {413, u"šŠźŹżŻșȘțȚ"},
    {427, u"žŽ"},
    {430, u"₺₽₴₹♠♥♣★☆"},
    {457, u"ĳĲ"},
    {459, u"аАбБвВгГдДеЕёЁжЖзЗиИйЙкКлЛмМнНђЂѓЃєЄѕЅ"},
    {497, u"іІїЇљЉ"},
    {503, u"јЈњЊћЋќЌўЎџЏґҐ"},
    {520, u"оОпПрРсСтТуУ"},
    {532, u"ьЬфФхХцЦчЧшШщЩ"},
    {546, u"ыЫъЪэЭюЮяЯ"},
};

consteval std::array<char16_t, engine_code_page_size> lay_out_code_runs() {
  std::array<char16_t, engine_code_page_size> page{};
  for (char16_t code = 0; code < 128; ++code) page[code] = code;
  for (auto [code, characters] : engine_code_runs) {
    for (const char16_t character : characters) {
      if (page[code] != 0) throw std::logic_error("two runs of the code page overlap");
      page[code++] = character;
    }
  }
  return page;
}

}  // namespace detail

// The Unicode character of each code; 0 where a code has none.
inline constexpr std::array<char16_t, engine_code_page_size> engine_code_page = detail::lay_out_code_runs();

}  // namespace zelk
