#pragma once
// Changes of the characters themselves. All but copying belongs to the caller's step.
#include "vyn/automation/text/text_calls.h"

/// Lines may end as files or scripts end them.
QString paragraphsOf(BSTR text);

/// Each piece becomes the new text and looks like the first character of the old one.
HRESULT replaceText(const TextTarget &text, const QString &by);
/// All text of a shape, which gets a text frame where it has none.
HRESULT setShapeText(drawing::AbstractShape *shape, const QString &text);
// In front of or behind each piece. added: where the text of the first piece got it.
HRESULT insertBefore(const TextTarget &text, const QString &added, TxBeanGCPRange *where);
HRESULT insertAfter(const TextTarget &text, const QString &added, TxBeanGCPRange *where);
HRESULT deleteText(const TextTarget &text);

// In place of each piece.
HRESULT insertSymbol(const TextTarget &text, const QString &font, char16_t character, TxBeanGCPRange *where);
/// As people insert it, in place of the range. Opened brackets and quotations get their partner, and the caret stands
/// between both. The font may be empty.
HRESULT insertSymbolChar(IKTextRange *range, const QString &font, uint32_t character);
/// format: one of the numbered ones of the text's language, from 1. As a field it follows the time.
HRESULT insertDateTime(const TextTarget &text, int format, bool asField, TxBeanGCPRange *where);
HRESULT insertSlideNumber(const TextTarget &text, TxBeanGCPRange *where);

enum class LetterCase { Sentence = 1, Lower, Upper, Title, Toggled };
HRESULT changeCase(const TextTarget &text, LetterCase wanted);
/// At the ends of paragraphs that have some text.
HRESULT addPeriods(const TextTarget &text);
HRESULT removePeriods(const TextTarget &text);

/// Without a width to fill, lines of different alignment would fall apart.
HRESULT alignAsFirst(drawing::AbstractTextFrame *frame);

HRESULT copyText(const TextTarget &text);
/// dataType: 0 as usual, 7 plain text, 8 with its own formats.
HRESULT pasteText(const TextTarget &text, int dataType, TxBeanGCPRange *where);
