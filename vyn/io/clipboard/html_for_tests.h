#pragma once
#include "vyn/io/clipboard/text_formats.h"
#include "vyn/io/html/import_html.h"

/// Puts in what a web page says first. Answers how many characters came in; negative: none could.
inline int insertHtml(KTextStreamBase *text, int position, const QString &html)
{
    const KImportHtml page(html, {}, KImportHtml::OnlyText);
    return page.pieces().empty() ? -1 : insertSeen(text, position, page.pieces().front().paragraphs, HtmlLook::Own);
}
