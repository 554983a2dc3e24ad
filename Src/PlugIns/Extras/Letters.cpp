#include "PlugIns/Extras/Letters.h"

#include "Platform/Text.h"
#include "Platform/Variant.h"

namespace Brantex {
namespace {

// For each accent the letters that can have it, each followed by what the two make.
struct TAccent {
  char16_t Mark;
  std::u16string_view Letters;
};
// clang-format off
constexpr TAccent kAccents[] = {
    {0x300, u"AÀEÈIÌOÒUÙaàeèiìoòuùÜǛüǜNǸnǹЕЀИЍеѐиѝ"},
    {0x301, u"AÁEÉIÍOÓUÚYÝaáeéiíoóuúyýCĆcćLĹlĺNŃnńRŔrŕSŚsśZŹzźÜǗüǘGǴgǵÅǺåǻÆǼæǽØǾøǿ¨΅ΑΆΕΈΗΉΙΊΟΌΥΎΩΏϊΐαάεέηήιίϋΰοόυύωώϒϓГЃКЌгѓкќ"},
    {0x302, u"AÂEÊIÎOÔUÛaâeêiîoôuûCĈcĉGĜgĝHĤhĥJĴjĵSŜsŝWŴwŵYŶyŷ"},
    {0x303, u"AÃNÑOÕaãnñoõIĨiĩUŨuũ"},
    {0x304, u"AĀaāEĒeēIĪiīOŌoōUŪuūÜǕüǖÄǞäǟȦǠȧǡÆǢæǣǪǬǫǭÖȪöȫÕȬõȭȮȰȯȱYȲyȳИӢиӣУӮуӯ"},
    {0x306, u"AĂaăEĔeĕGĞgğIĬiĭOŎoŏUŬuŭУЎИЙийуўЖӁжӂАӐаӑЕӖеӗ"},
    {0x307, u"CĊcċEĖeėGĠgġIİZŻzżAȦaȧOȮoȯ"},
    {0x308, u"AÄEËIÏOÖUÜaäeëiïoöuüyÿYŸΙΪΥΫιϊυϋϒϔЕЁІЇеёіїАӒаӓӘӚәӛЖӜжӝЗӞзӟИӤиӥОӦоӧӨӪөӫЭӬэӭУӰуӱЧӴчӵЫӸыӹ"},
    {0x30A, u"AÅaåUŮuů"},
    {0x30B, u"OŐoőUŰuűУӲуӳ"},
    {0x30C, u"CČcčDĎdďEĚeěLĽlľNŇnňRŘrřSŠsšTŤtťZŽzžAǍaǎIǏiǐOǑoǒUǓuǔÜǙüǚGǦgǧKǨkǩƷǮʒǯjǰHȞhȟ"},
    {0x30F, u"AȀaȁEȄeȅIȈiȉOȌoȍRȐrȑUȔuȕѴѶѵѷ"},
    {0x311, u"AȂaȃEȆeȇIȊiȋOȎoȏRȒrȓUȖuȗ"},
    {0x31B, u"OƠoơUƯuư"},
    {0x326, u"SȘsșTȚtț"},
    {0x327, u"CÇcçGĢgģKĶkķLĻlļNŅnņRŖrŗSŞsşTŢtţEȨeȩ"},
    {0x328, u"AĄaąEĘeęIĮiįUŲuųOǪoǫ"},
};
// clang-format on

constexpr char16_t kSoftHyphen = 0xAD;

char16_t Join(char16_t letter, char16_t mark) {
  for (const TAccent& accent : kAccents) {
    if (accent.Mark != mark) continue;
    for (size_t i = 0; i < accent.Letters.size(); i += 2) {
      if (accent.Letters[i] == letter) return accent.Letters[i + 1];
    }
  }
  return 0;
}

// The letter that an entity stands for, by what is between "&" and ";"; 0 for anything else.
char16_t LetterOf(const std::string& name) {
  if (name.starts_with('#')) {
    const bool isHex = name.size() > 1 && (name[1] == 'x' || name[1] == 'X');
    const auto number = TryStrToInt(isHex ? "$" + name.substr(2) : name.substr(1), isHex);
    return number && (*number == '\'' || (*number >= 0xC0 && *number < 0xD800) || *number == kSoftHyphen) ? char16_t(*number) : char16_t(0);
  }
  constexpr std::pair<std::string_view, char16_t> kLetters[] = {
      {"szlig", u'ß'}, {"aelig", u'æ'}, {"AElig", u'Æ'}, {"oelig", u'œ'}, {"OElig", u'Œ'}, {"oslash", u'ø'}, {"Oslash", u'Ø'},
      {"eth", u'ð'},   {"ETH", u'Ð'},   {"thorn", u'þ'}, {"THORN", u'Þ'}, {"apos", u'\''}, {"rsquo", u'’'},  {"shy", kSoftHyphen}};
  constexpr std::pair<std::string_view, char16_t> kMarks[] = {{"grave", 0x300}, {"acute", 0x301}, {"circ", 0x302},  {"tilde", 0x303},
                                                              {"uml", 0x308},   {"ring", 0x30A},  {"caron", 0x30C}, {"cedil", 0x327}};
  for (const auto& [known, letter] : kLetters) {
    if (name == known) return letter;
  }
  for (const auto& [known, mark] : kMarks) {
    if (name.size() > 1 && std::string_view(name).substr(1) == known) return Join(char16_t(name[0]), mark);
  }
  return 0;
}

}  // namespace

std::string WithWholeLetters(std::string_view text, bool entities) {
  if (Text::IsAscii(text) && !(entities && text.find('&') != text.npos)) return std::string(text);
  const std::u16string units = Text::ToUtf16(text);
  std::u16string out;
  out.reserve(units.size());
  for (size_t i = 0; i < units.size(); ++i) {
    char16_t c = units[i];
    if (entities && c == '&') {
      constexpr size_t kLongest = 10;
      const size_t length = std::u16string_view(units).substr(i, kLongest).find(u';');
      const char16_t letter = length == units.npos ? 0 : LetterOf(Text::FromUtf16(units.substr(i + 1, length - 1)));
      if (letter) c = letter, i += length;
    }
    const char16_t joined = out.empty() || c < 0x300 || c > 0x36F ? 0 : Join(out.back(), c);
    if (joined) out.back() = joined;
    else if (c != kSoftHyphen) out += c;
  }
  return Text::FromUtf16(out);
}

}  // namespace Brantex
