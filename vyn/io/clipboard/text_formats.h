#pragma once
// Text as other programs exchange it.
#include "vyn/io/html/import_html.h"
#include "vyn/model/text/marked_text.h"

#include <QString>

class KTextStreamBase;
class QMimeData;
struct TxBeanGCPRange;
namespace zav {
class KPropertyBag;
}

enum class HtmlGround { Page, Own };
/// Characters, links and lists as they look, with nothing left to styles. Pages are white; an own ground comes along.
QString htmlParagraphsOf(KTextStreamBase *text, const TxBeanGCPRange &range, HtmlGround ground = HtmlGround::Page);
QString htmlPage(const QString &body);

// These put text in at a position, as part of the caller's step, and answer how many characters came in; negative: none could.

/// Without a format it takes that of the character before.
int insertPlainText(KTextStreamBase *text, int position, const QString &plain, zav::KPropertyBag *format = nullptr);
/// With the formats that the markup names itself. Light words of dark pages don't vanish on light slides.
int insertSeen(KTextStreamBase *text, int position, std::vector<HtmlParagraph> paragraphs, HtmlLook look);

/// The words of a web page where plain text says something else: "10⁶" were 106, points lose their levels and numbers, and nobody
/// sees what was struck out and what came instead. Only that comes along. Empty when plain text says the same. asOutline: headings say
/// something, too.
std::vector<HtmlParagraph> wordsBeyondPlain(const QString &html, const QString &plain, bool asOutline = false);
/// The words of a document without any look: levels are tabs, and what nobody saw there stays away. Empty for other data.
QString documentWordsIn(const QMimeData *data);
bool hasRaised(const std::vector<HtmlParagraph> &paragraphs);
/// plainTextOf with them, for whom no marks come along.
QString positionedTextOf(KTextStreamBase *text, const TxBeanGCPRange &range);
/// A text with points, without tables or pictures.
bool holdsList(const QString &html);
/// Nothing but one picture, as browsers copy them.
bool isMimeDataHasOnlyOneHtmlImage(const QMimeData *data);
/// What the data offers as markup, or as rich text that becomes such; empty when none.
QString htmlIn(const QMimeData *data);
/// What stands there, for those who insert it: some word processors write cross references and the form of numbers into rich
/// text only.
KImportHtml wholePageIn(const QMimeData *data, KImportHtml::Wanted wanted = KImportHtml::Everything);
/// Syllables and endings have colours of their own: where one ends between such signs, it tells something.
bool isInsideWord(QChar before, QChar after);
/// Copied from a document, whose formats people chose themselves. Web pages come without.
bool hasRichText(const QMimeData *data);
