#pragma once
#include "core/base/ptr.h"
#include "core/runtime/typing.h"
#include "core/text/text_format.h"

#include <QString>

#include <utility>

class AbstractLayerControl;
class KVPane;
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
    explicit KImeComposition(KVPane *pane);
    /// Answers 1 when it has taken the text; otherwise the text arrives as single characters.
    HRESULT onComposition(AbstractLayerControl *document, IIme *ime, int flags);
    bool isOpen() const { return m_tool; }
    int start() const { return m_start; }
    int length() const { return m_length; }
    void cancel();

private:
    HRESULT compose(AbstractLayerControl *document, IIme *ime, int flags);
    /// What stands there becomes text as it is.
    void keep();
    void open(drawing::TextFrameControl *text);
    void replace(const QString &text, IKTextFont *font);
    void accept(const QString &text);
    bool goesOn(const QString &text);
    /// A stretch of the composed text; out with the selection there.
    template <class Change> void format(int start, int length, Change &&change);
    void markConverted(const QByteArray &attributes);
    void tellLanguages(const QString &text);

    KVPane *const m_pane;
    const TypingPlace m_place { [this] { keep(); } };
    bool m_isComposing = false; ///< listeners hear of its changes, and may change the document, too
    drawing::TextFrameControl *m_text = nullptr;
    IKTransactionTool *m_tool = nullptr;
    zbase::tv_stdptr<IKTextFont> m_font, m_composing; ///< of the text around, and the same underlined
    QString m_composed;
    int m_start = 0, m_length = 0;
    std::pair<drawing::TextFrameControl *, int> m_syllable {}; ///< where the last one ended, until people do something else
};
