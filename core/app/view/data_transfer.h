/*
 * Creates the QDrag for a view's widget and remembers the latest one, so that mime data met in a
 * drop can be recognised as the view's own by its address.
 */
#pragma once
#include "core/base/com_object.h"
#include "core/layer/view_objects.h"

#include <QDrag>
#include <QPointer>
#include <QWidget>

/// Starts the drags out of a view's widget.
class KxDataTransfer : public zbase::KUnknown<IKDataTransfer> {
public:
    explicit KxDataTransfer(QWidget *source)
        : m_source(source)
    {
    }
    QDrag *drag() override
    {
        if (!m_source)
            return nullptr;
        m_drag = new QDrag(m_source);
        return m_drag;
    }
    bool isOwnDrag(const QMimeData *data) const override { return m_drag && data && m_drag->mimeData() == data; }
    bool isOverOther() const override;

private:
    QPointer<QWidget> m_source;
    // Becomes null when Qt deletes the drag, so isOwnDrag() answers false from then on.
    QPointer<QDrag> m_drag;
};
