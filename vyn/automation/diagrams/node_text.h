#pragma once
// The text of a diagram's box, with what boxes of old diagrams remember of it. All sizes in points.
#include "core/base/types.h"

#include <QSize>

namespace drawing {
class AbstractShape;
class AbstractTextFrame;
}

class NodeText {
public:
    static constexpr int Smallest = 1, Largest = 4000;

    explicit NodeText(drawing::AbstractShape *box);

    bool isEmpty() const;
    /// Of the largest letters; 0 without any text frame.
    int fontSize() const;
    HRESULT setFontSize(int size);
    /// Large and small letters keep their relation.
    HRESULT scale(float factor);
    /// At which the text fits into the box as it is now: as large as it began, or larger if the box has grown.
    int fittingFontSize() const;

    // How large the box and its letters were when the text was made for it. Without a note, as they are.
    QSize originSize() const;
    HRESULT setOriginSize(const QSize &size);
    int originFontSize() const;
    HRESULT setOriginFontSize(int size);

    /// An empty box asks for a text.
    bool hasHint() const;
    HRESULT setHint(bool on);

private:
    QSize size() const;
    QString note(const char *name) const;
    HRESULT setNote(const char *name, const QString &value);

    drawing::AbstractShape *m_box;
    drawing::AbstractTextFrame *m_frame;
};
