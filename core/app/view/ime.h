#pragma once
#include "core/layer/view_objects.h"

#include <QByteArray>
#include <QString>

class KxCaret;
class QInputMethodEvent;
class QWidget;
struct IViewEvent;

/// What an input method needs to know of a view.
struct IImeParent {
    virtual KxCaret *Caret() = 0;
    virtual QWidget *Widget() = 0;

protected:
    ~IImeParent() = default;
};

/// Turns the events of Qt's input method into the start, composition and end messages that text editing understands,
/// and keeps the last texts for whoever asks.
class ZxIme : public IIme {
public:
    explicit ZxIme(IImeParent *parent)
        : m_parent(parent)
    {
    }

    /// Sends the messages; text that the view doesn't take as a composition arrives as single characters.
    void handle(const QInputMethodEvent &event, IViewEvent *sink);
    bool isComposing() const { return !m_preedit.isEmpty(); }
    const QString &composed() const { return m_preedit; }
    int cursor() const { return m_cursor; } ///< in what is composed

    void refresh() override;
    HRESULT fillCompositionFont(void *) override { return S_OK; }
    HRESULT setCompositionFont(const void *) override { return S_OK; }
    HRESULT setState(int state) override;
    HRESULT getProperty(int index, int *out) override;
    HRESULT getCompositionString(int index, void *buffer, int bytes, int *needed) override;

private:
    IImeParent *m_parent;
    QString m_preedit, m_result;
    QByteArray m_attributes;
    int m_cursor = 0;
};
