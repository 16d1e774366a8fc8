#pragma once
#include "core/base/ptr.h"
#include "core/text/text_format.h"

#include <QString>

class AbstractLayerControl;
struct IIme;
struct IKTransactionTool;
namespace drawing {
class TextFrameControl;
}

/// The text that has the caret; null when none is edited.
drawing::TextFrameControl *editedText(AbstractLayerControl *control);
/// Nothing of it stays selected.
void putCaret(drawing::TextFrameControl *text, int position);

/// Text that an input method composes stands in the edited text itself, underlined, until people are content with it.
/// Meanwhile a step is open: the finished text becomes one, a cancelled one leaves no trace.
class KImeComposition {
public:
    /// Answers 1 when it has taken the text; otherwise the text arrives as single characters.
    HRESULT onComposition(AbstractLayerControl *document, IIme *ime, int flags);
    bool isOpen() const { return m_tool; }
    int start() const { return m_start; }
    int length() const { return m_length; }
    /// What stands there becomes text as it is.
    void keep(AbstractLayerControl *document);
    void cancel();

private:
    void open(drawing::TextFrameControl *text);
    void replace(const QString &text, IKTextFont *font);
    void accept(const QString &text);
    /// A stretch of the composed text; out with the selection there.
    template <class Change> void format(int start, int length, Change &&change);
    void markConverted(const QByteArray &attributes);
    void tellLanguages(const QString &text);

    drawing::TextFrameControl *m_text = nullptr;
    IKTransactionTool *m_tool = nullptr;
    zbase::tv_stdptr<IKTextFont> m_font, m_composing; ///< of the text around, and the same underlined
    QString m_composed;
    int m_start = 0, m_length = 0;
};
