#include "training/corpus/alphabet.h"

#include <filesystem>

namespace zelk::training {
namespace {

struct Tier {
  std::u16string_view characters;
  float weight;
};

constexpr Tier tiers[] = {
    {u"e", 30},
    {u"taoinsr", 20},
    {u"hldcum", 14},
    {u"fpgwyb.,", 10},
    {u"vk1", 7},
    {u"TAISCMEBPHWRDNLFGO023456789-", 5},
    {u"xjqzJKUVY’;:()/", 3.5f},
    {u"QXZ!?\"'“”‘—é$%&", 2},
    {u"[]*–•àèäöü", 1.2f},
    {u"#+<=>@£€§°©®«»êçñáíóúâîôûëïßÉ", 0.7f},
    {u"\\^_{|}~¢¥¶†‡™±×÷½¼¾„¡¿■ãõåøæœìòùÄÖÜÀÈÇ", 0.4f},
    {u"`·‹›µýÿÁÂÃÅÆÊËÌÍÎÏÑÒÓÔÕØÙÚÛŒ", 0.25f},
};

const WeightedText ligatures[] = {{u"fi", 2.5f}, {u"ff", 1.5f}, {u"fl", 1.5f}, {u"ffi", 1}, {u"ffl", 0.5f}};

constexpr std::u16string_view twins[] = {
    u"oO0°",  u"lI1|",  u"cC",   u"jJ",   u"pP", u"sS", u"uU", u"vV", u"wW", u"xX×", u"zZ",
    u",'’‘`", u"\"“”„", u"-–—_", u".·•■", u"çÇ", u"öÖ", u"óÓ", u"òÒ", u"ôÔ", u"õÕ",  u"øØ",
    u"üÜ",    u"úÚ",    u"ùÙ",   u"ûÛ",   u"íÍ", u"ìÌ", u"îÎ", u"ïÏ", u"<‹", u">›",
};

}  // namespace

std::vector<WeightedText> western_alphabet() {
  std::vector<WeightedText> alphabet;
  for (const Tier& tier : tiers) {
    for (const char16_t character : tier.characters) alphabet.push_back({{character}, tier.weight});
  }
  alphabet.insert(alphabet.end(), std::begin(ligatures), std::end(ligatures));
  return alphabet;
}

std::u16string shape_twin(std::u16string_view text) {
  if (text.size() == 1) {
    for (const auto group : twins) {
      if (group.find(text[0]) != group.npos) return {group[0]};
    }
  }
  return std::u16string(text);
}

std::u16string to_utf16(std::string_view utf8) {
  return std::filesystem::path(std::u8string(utf8.begin(), utf8.end())).u16string();
}

}  // namespace zelk::training
