// Old symbol fonts name their pictures by codes of their own. Where such a font is missing, the Unicode characters of
// the same look stand for them.
#include "core/paint/metafile.h"
#include "core/text/fonts.h"
#include "core/text/registration.h"

#include <QTextCodec>

#include <algorithm>
#include <iterator>
#include <string_view>
#include <utility>

namespace {

// A table is indexed by the code less this one, so its entries stand by position: one character
// put in or left out would shift all that follow. Add or remove pictures by replacing blanks.
constexpr uint32_t FirstCode = 0x20;

// By code from 0x20 on; blanks where Unicode has no such picture.
constexpr char32_t kWingdings[] =
    U" ✏✂✁👓🔔📖🕯☎✆✉📩📪📫📬📭📁📂📄🗏🗐🗄⌛⌨🖱🖲💻💾💾💾✇✍"
    U"✍✌👌👍👎☜☞☝☟✋☺😐☹💣☠⚐⚑✈☼🌢❄✝✞✝✠✡☪☯ॐ☸♈♉"
    U"♊♋♌♍♎♏♐♑♒♓&&●❍■□❐❑❒⬧⧫◆❖⬥⌧⍓⌘❀✿❝❞ "
    U"⓪①②③④⑤⑥⑦⑧⑨⑩⓿❶❷❸❹❺❻❼❽❾❿❦❧❧❦❦❧❧❦·•"
    U"▪○○○◉◎○▪◻✦✦★✶✴✹✵⌖⌖⟡⌑◈✪✰🕐🕑🕒🕓🕔🕕🕖🕗🕘"
    U"🕙🕚🕛➥➥➥➥➥➥➥➥❧❧❧❧❧❧❧❧❧❧⌫⌦◄➢▲▼⬅➲⬆⬇←→↑"
    U"↓↖↗↙↘⬅➔⬆⬇↖↗↙↘⇦⇨⇧⇩⬄⇳⬁⬀⬃⬂▭▫✗✓☒☑⌧";

constexpr char32_t kWingdings2[] =
    U" 🖊🖊✒🖌✂✂☎☎📄📄📄📄📄📄📄📋📋📄📄📄📄📄📄📄📄📄📄📄📄📄📄"
    U"☝☟☜☞👍👎✌✋👌👈👉👆👇☚☛✗✓☒☑⌧⊗⊘⊗⊘❢‽&&⓪①②③"
    U"④⑤⑥⑦⑧⑨⑩⓿❶❷❸❹❺❻❼❽❾❿☼☾✝✞✝☀☁☂✻★✩❋✽✾"
    U"❀❁❂❃❄❅❆❇❈❉❊❋✢✣✤✥✻✼✽✾✿·•●●●○○○◉◎▪"
    U"▪◾■□▫◻◆◆◇◇◈◊◊⬧⧫⬥✚✛✜✙✖✗✘✦✧★✪✫✬✭✮✯"
    U"✰✱✲✳✴✵✶✷✸✹✺✻✼✽✾✿❀❁❂❃❄❅❆❇❈❉❊❋✢✣✤✥"
    U"✦✧★✩✪✫✬✭✮✯✰✱✲✳✴✵✶✷✸✹✺✻✼✽✾✿❀❁❂❃❄ ";

constexpr char32_t kWingdings3[] =
    U" ←→↑↓↖↗↙↘↔↕⇠⇢⇡⇣⇤⇥⤒⤓⇤⇥⇞⇟⇐⇒⇑⇓⇔⇕↤↦↥"
    U"↧↶↷↺↻↰↱↲↳↴↵↼⇀↿↾↽⇁⇃⇂⇄⇆⇅⇵⇇⇉⇈⇊⇋⇌↜↝↚"
    U"↛⇦⇨⇧⇩⬄⇳⇪⌫⌦⌃⌄‹›»«▲▼△▽◀▶◁▷◣◢◤◥◀▶▶ "
    U"➔➘➙➚➛➜➝➞➟➠➡➢➣➤➥➦➧➨➩➪➫➬➭➮➯➱➲➳➴➵➶➷"
    U"➸➹➺➻➼➽➾←→↑↓↖↗↙↘⬅➡⬆⬇⬁⬀⬃⬂➔➔➔➔➔➔➔➔➔"
    U"➔➔➔➔➔➔➔➔➔➔➔➔➔➔➔➔➔➔➔➔➔➔➔➔➔➔➔➔➔➔➔➔"
    U"➔➔➔➔➔➔➔➔➔➔➔➔➔➔➔➔➔➔➔➔➔➔➔➔➔➔➔➔➔➔➔ ";

// Code 0x61 is entry 65, the alpha in the third row. The blank fourth row covers the codes 0x80 to
// 0x9F.
constexpr char32_t kSymbol[] =
    U" !∀#∃%&∋()∗+,−./0123456789:;<=>?"
    U"≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_"
    U"‾αβχδεφγηιϕκλμνοπθρστυϖωξψζ{|}∼ "
    U"                                "
    U"€ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈…⏐⎯↵"
    U"ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓"
    U"◊〈®©™∑⎛⎜⎝⎡⎢⎣⎧⎨⎩⎪ 〉∫⌠⎮⌡⎞⎟⎠⎤⎥⎦⎫⎬⎭ ";

constexpr char32_t kDingbats[] =
    U" ✁✂✃✄☎✆✇✈✉☛☞✌✍✎✏✐✑✒✓✔✕✖✗✘✙✚✛✜✝✞✟"
    U"✠✡✢✣✤✥✦✧★✩✪✫✬✭✮✯✰✱✲✳✴✵✶✷✸✹✺✻✼✽✾✿"
    U"❀❁❂❃❄❅❆❇❈❉❊❋●❍■❏❐❑❒▲▼◆❖◗❘❙❚❛❜❝❞ "
    U"                                "
    U" ❡❢❣❤❥❦❧♣♦♥♠①②③④⑤⑥⑦⑧⑨⑩❶❷❸❹❺❻❼❽❾❿"
    U"➀➁➂➃➄➅➆➇➈➉➊➋➌➍➎➏➐➑➒➓➔→↔↕➘➙➚➛➜➝➞➟"
    U"➠➡➢➣➤➥➦➧➨➩➪➫➬➭➮➯ ➱➲➳➴➵➶➷➸➹➺➻➼➽➾ ";

constexpr char32_t kWebdings[] =
    U" 🕷🕸 🕶🏆🎖🖇🗨🗨🗯🗯🌶🎗  ▁□❐◀▶▲▼⏪⏩⏮⏭⏸⏹⏺ 🗳"
    U"🛠🏗🏘🏙🏚🏜🏭🏛🏠🏖🏝🛣🔍🏔👁👂🏞🏕🛤🏟🛳🔊🔉🔈🔈♥💐🗨 🗨🗨🗨"
    U"🔄✔🚲□🛡📦🚒■🚑ℹ✈🛰✦🕴●⛵🚔↻✖❓🚆🚇🚍⛳🚫⊖🚭🗯|🗯⚡";

// Of old formula editors: accents and dots, and brackets in five sizes or in pieces.
constexpr char32_t kFormulaSigns[] =
    U"    ˆ˜˙                         "
    U"           …⋯⋮⋰⋱                "
    U"        ℏ   ℓ∓    →←↔";
// The five sizes of a bracket have codes of their own but give the same character, so the size is
// lost.
constexpr char32_t kFences[] =
    U"                                "
    U"      ⎛⎜⎝⎞⎟⎠⎡⎢⎣⎤⎥⎦⎧⎨⎩⎫⎬⎭        "
    U" ((((())))){{{{{}}}}}     ∫";

struct SymbolFont {
    const char *name;
    const char32_t *characters;
    size_t count;
};
// One is taken off for the null that ends each literal. Marlett has a count of 0: it is known as a
// symbol font, but none of its codes gives a character.
constexpr SymbolFont kFonts[] = {
    { "Wingdings", kWingdings, std::size(kWingdings) - 1 },
    { "Wingdings 2", kWingdings2, std::size(kWingdings2) - 1 },
    { "Wingdings 3", kWingdings3, std::size(kWingdings3) - 1 },
    { "Symbol", kSymbol, std::size(kSymbol) - 1 },
    { "Monotype Sorts", kDingbats, std::size(kDingbats) - 1 },
    { "ZapfDingbats", kDingbats, std::size(kDingbats) - 1 },
    { "Zapf Dingbats", kDingbats, std::size(kDingbats) - 1 },
    { "ITC Zapf Dingbats", kDingbats, std::size(kDingbats) - 1 },
    { "Webdings", kWebdings, std::size(kWebdings) - 1 },
    { "MT Extra", kFormulaSigns, std::size(kFormulaSigns) - 1 },
    { "Fences", kFences, std::size(kFences) - 1 },
    { "Marlett", kWingdings, 0 },
};

const SymbolFont *find(const QString &name)
{
    for (const SymbolFont &font : kFonts) {
        // Whole names are compared, so "Wingdings 2" isn't taken for "Wingdings".
        if (name.compare(QLatin1String(font.name), Qt::CaseInsensitive) == 0)
            return &font;
    }
    return nullptr;
}

}

bool TxFonts::isSymbolFont(const QString &name)
{
    return find(name) != nullptr;
}

static uint32_t meantBy(const QString &name, uint32_t code)
{
    const SymbolFont *font = find(name);
    if (!font || code < FirstCode || code - FirstCode >= font->count)
        return 0;
    const char32_t character = font->characters[code - FirstCode];
    // A blank means that there is no picture, which is told by 0. Only at 0x20 is it a real space.
    return character == U' ' && code != FirstCode ? 0 : character;
}

/// Points and boxes that only fonts of signs have, and what every font for texts has in their place.
static uint32_t plainSign(uint32_t character)
{
    static constexpr std::pair<std::u32string_view, char32_t> alike[] = { { U"❏❐❑❒◻◽▢☐", U'□' }, { U"◼◾", U'■' }, { U"❍◯", U'○' },
        { U"⧫⬧◆❖⬥◈", U'◊' }, { U"⚫", U'●' }, { U"✦✶★✴✹✵✪✰✱✲✳✻✽", U'•' }, { U"➢➣➤➥▶", U'►' }, { U"➔➲➙➛➜➝➞➟➡⇨", U'→' }, { U"⬅⇦", U'←' },
        { U"⬆⇧", U'↑' }, { U"⬇⇩", U'↓' }, { U"✓✔☑", U'√' }, { U"✗✘☒⌧", U'×' } };
    // The character is looked for in the rows in turn, and 0 comes back when none has it. An
    // unknown code, which arrives as 0, also ends there.
    const auto *found = std::find_if(std::begin(alike), std::end(alike),
        [character](const auto &row) { return row.first.find(char32_t(character)) != std::u32string_view::npos; });
    return found == std::end(alike) ? 0 : found->second;
}

uint32_t TxFonts::symbolCharacter(const QString &name, uint32_t code)
{
    const uint32_t character = meantBy(name, code), plain = plainSign(character);
    // The substitute for Arial is looked up just for characters that have a plain sign, as the
    // others come back without it.
    const QString text = plain ? substitute(QStringLiteral("Arial")) : QString();
    // The exact character is kept if the family chosen for it has it. Code 0x70 of Wingdings means
    // ❐, and □ takes its place where that family lacks it.
    return plain && !hasCharacter(familyFor(character, text), character) ? plain : character;
}

QString TxFonts::withoutSymbolFont(const QString &font, const QString &text)
{
    if (!isSymbolFont(font))
        return text;
    constexpr ushort Private = 0xF000, LastCode = 0xFF;
    const QTextCodec *western = QTextCodec::codecForName("windows-1252"); // as other programs take the codes for letters
    QString result;
    for (const QChar letter : text) {
        const ushort c = letter.unicode();
        // Codes may also come moved into the private area from 0xF000 to 0xF0FF: 0xF06C in
        // Wingdings is code 0x6C, which gives ●.
        const bool isPrivate = (c & ~LastCode) == Private;
        QTextCodec::ConverterState state(QTextCodec::ConvertInvalidToNull);
        // Other characters are turned back into their western byte, so an opening quote U+201C is
        // code 0x93. What has no such byte becomes 0, for which there is no picture, and the
        // letter is kept below.
        const uint32_t code = c <= LastCode || isPrivate ? c & LastCode : uchar(western->fromUnicode(&letter, 1, &state).at(0));
        const uint32_t shown = meantBy(font, code);
        // A code without a picture gives the whole text back unchanged, rather than half
        // translated. Control characters such as tabs, and letters from outside the code ranges,
        // are kept and don't stop the rest.
        if (shown)
            result += QString::fromUcs4(&shown, 1);
        else if (c >= FirstCode && (c <= LastCode || isPrivate))
            return text;
        else
            result += letter;
    }
    return result;
}

// Vector pictures name fonts, too, and letters by such codes.
void registerSymbolFonts()
{
    zpt::setSymbolCharacters(&TxFonts::symbolCharacter);
    // An installed font keeps its own family; the substitute is asked for only when there is none.
    zpt::setFamilyOf([](const QString &font) {
        const QString installed = TxFonts::installedFamily(font);
        return installed.isEmpty() ? TxFonts::substitute(font) : installed;
    });
}
