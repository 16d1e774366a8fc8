#pragma once
// Fonts that come with documents draw people's own words, too. Their rules may join and bend the letters of scripts that need it, such as Arabic.
// Digits, signs and letters that stand for themselves always look the same and keep their order: nobody's account number may become another one.
#include <QByteArray>

#include <hb.h>

namespace TxPlainLetters {

/// Where a font says which of its glyphs these are: a byte for each glyph, 0 for all others.
constexpr hb_tag_t Table = HB_TAG('p', 'l', 'n', 'l');

/// What belongs there. Empty when the font can't be read.
QByteArray in(const QByteArray &font);

/// The font's rules for replacing glyphs ("GSUB") without those that replace them; empty when these can't be parted from the others.
QByteArray withoutReplacing(const QByteArray &plain, QByteArray rules);

/// Whatever the font's rules for places say: in shaped text of a font that has the table, none leaves its place or covers its neighbour.
void keepInPlace(hb_font_t *font, hb_buffer_t *buffer);

}
