/*
 * Translates one Qt input method event at a time into core messages. handle() first stores the
 * texts, attributes and cursor, then reports committed text before what is still composed; a sink
 * that gets a message can fetch the details through getCompositionString(). Requests in the other
 * direction, to commit, reset or update, go to Qt's application-wide input method.
 */
#include "core/app/view/ime.h"

#include "core/layer/view.h"

#include <QGuiApplication>
#include <QInputMethod>
#include <QInputMethodEvent>
#include <QTextFormat>
#include <QWidget>

#include <cstring>

namespace {

/// The text that would replace the selection is marked by its background, what is still typed by an underline.
char attributeOf(const QTextCharFormat &format)
{
    // The background is asked first, so text with both marks counts as the part to be converted.
    if (format.background().style() != Qt::NoBrush)
        return IIme::TargetConverted;
    return format.fontUnderline() && format.underlineStyle() == QTextCharFormat::SingleUnderline ? IIme::Converted
                                                                                                 : IIme::Input;
}

}

void ZxIme::handle(const QInputMethodEvent &event, IViewEvent *sink)
{
    const bool wasOpen = isComposing();
    const QString preedit = event.preeditString();
    const QByteArray attributes = m_attributes;
    const int cursor = m_cursor;
    // Characters that no format covers stay Input, and without a Cursor attribute the cursor
    // stands at the end.
    m_attributes = QByteArray(preedit.size(), char(Input));
    m_cursor = preedit.size();
    // Ranges are cut to the text: a start of -1 and a length of 3 on two characters mark 0 and 1.
    for (const QInputMethodEvent::Attribute &a : event.attributes()) {
        if (a.type == QInputMethodEvent::Cursor)
            m_cursor = a.start;
        else if (a.type == QInputMethodEvent::TextFormat)
            for (int i = qMax(0, a.start); i < qMin(preedit.size(), a.start + a.length); ++i)
                m_attributes[i] = attributeOf(qvariant_cast<QTextFormat>(a.value).toCharFormat());
    }
    // People also go to and fro in what they compose, and choose a part of it.
    const bool changed = preedit != m_preedit || attributes != m_attributes || cursor != m_cursor;
    m_preedit = preedit;
    m_result = event.commitString();
    if (!sink)
        return;

    constexpr ZVALUE composition = CompositionText | CompositionAttributes | CompositionCursor;
    bool open = wasOpen;
    if (!m_result.isEmpty()) {
        // A copy, because handling these characters may bring in another event that replaces
        // m_result.
        const QString text = m_result;
        if (sink->OnEvent(ImeComposition, 0, CompositionResult) != 1) {
            for (const QChar c : text)
                sink->OnWideChar(c.unicode());
        }
        if (open)
            sink->OnEvent(ImeEnd, 0, 0);
        // Text composed in the same event then begins with an ImeStart of its own.
        open = false;
    }
    if (!preedit.isEmpty()) {
        if (!open)
            sink->OnEvent(ImeStart, 0, 0);
        if (changed || !open)
            sink->OnEvent(ImeComposition, 0, composition);
    } else if (open) {
        // The emptied text is announced before the end, so the sink can remove what it showed.
        sink->OnEvent(ImeComposition, 0, CompositionText);
        sink->OnEvent(ImeEnd, 0, 0);
    }
}

void ZxIme::refresh()
{
    if (m_parent && m_parent->Widget())
        QGuiApplication::inputMethod()->update(Qt::ImQueryAll);
}

HRESULT ZxIme::setState(int state)
{
    // Any state but 0 keeps the composed text by committing it; 0 drops it.
    if (state)
        QGuiApplication::inputMethod()->commit();
    else
        QGuiApplication::inputMethod()->reset();
    return S_OK;
}

HRESULT ZxIme::getProperty(int index, int *out)
{
    *out = index == 4 ? ComposeAtCaret : 0;
    return S_OK;
}

// Sizes are in bytes and without a closing zero. needed gets the full size even if less is copied,
// so a null buffer merely asks: three UTF-16 units need 6, and a buffer of 4 gets the first two.
HRESULT ZxIme::getCompositionString(int index, void *buffer, int bytes, int *needed)
{
    const void *source = nullptr;
    int size = 0;
    switch (index) {
    case CompositionText:
        source = m_preedit.utf16();
        size = m_preedit.size() * 2;
        break;
    case CompositionResult:
        source = m_result.utf16();
        size = m_result.size() * 2;
        break;
    case CompositionAttributes:
        source = m_attributes.constData();
        size = m_attributes.size();
        break;
    case CompositionCursor:
        source = &m_cursor;
        size = int(sizeof m_cursor);
        break;
    default:
        return E_INVALIDARG;
    }
    if (needed)
        *needed = size;
    if (buffer && bytes > 0)
        std::memcpy(buffer, source, size_t(qMin(bytes, size)));
    return S_OK;
}
