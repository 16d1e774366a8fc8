/*
 * Meters the text that one paste brings in. The outermost PasteLimit puts itself into s_current
 * and the static questions spend its budget; inner ones leave that pointer alone, so their own
 * budgets stay untouched. With no paste under way, granted lets the whole text through.
 */
#include "vyn/io/clipboard/paste_limit.h"

#include "core/text/text_work.h"
#include "vyn/io/clipboard/browser_data.h"

#include <QUrl>

static PasteLimit *s_current = nullptr; // only the window's thread pastes

PasteLimit::PasteLimit(const QMimeData *data)
    : m_outer(s_current)
    , m_namesFiles(isOfDocument(data))
    , m_budget(TxWork::MostOfOneText)
{
    if (!m_outer)
        s_current = this;
}

PasteLimit::~PasteLimit()
{
    if (m_outer)
        return;
    // The paste is over before the hearer runs, so texts that it writes aren't charged to it.
    s_current = nullptr;
    if (m_budget.isSpent() && onCut())
        onCut()();
}

std::function<void()> &PasteLimit::onCut()
{
    static std::function<void()> hears;
    return hears;
}

bool PasteLimit::take(int64_t steps)
{
    const Budget::Use measured(s_current ? &s_current->m_budget : nullptr);
    return Budget::take(steps);
}

int PasteLimit::granted(const QString &text)
{
    // A text costs 15 steps before its first letter, and letters 0, 4, 8 and so on cost one more
    // than the rest.
    constexpr int LettersOfStep = 4, Piece = 15; // with a look of its own
    int count = 0;
    if (s_current && !take(Piece))
        return 0;
    while (s_current && count < text.size()) {
        const QChar c = text[count];
        const bool isEnd = c == QLatin1Char('\n') || c == QLatin1Char('\r');
        // The refused letter stays out, and so does a high surrogate before it, as half a pair is
        // no letter.
        if (!take(isEnd ? int64_t(TxWork::Paragraph) : TxWork::ofLetter(c) + (count % LettersOfStep == 0)))
            return count && text[count - 1].isHighSurrogate() ? count - 1 : count;
        ++count;
    }
    return text.size();
}

bool PasteLimit::grantsParagraph() { return take(TxWork::Paragraph); }

bool PasteLimit::grantsLink(const QString &address)
{
    constexpr int Link = 40; // an object of its own for the document
    const QUrl url(address);
    // A scheme of one letter is a drive, as in C:/a.txt. Refused addresses cost nothing.
    const bool leadsThere = !s_current || (url.isLocalFile() ? s_current->m_namesFiles : url.scheme().size() > 1);
    return leadsThere && take(Link);
}
