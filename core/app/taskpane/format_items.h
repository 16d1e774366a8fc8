#pragma once
// What formatting works on, as plain values: shapes or the text in them.
#include "core/drawing/effect.h"
#include "core/drawing/outline.h"
#include "core/drawing/scene_3d.h"

#include <QList>
#include <QVariant>

#include <functional>

struct IKApplication;
struct IKShapeRange;
struct IKTextFont;
struct IKTextRange;
struct IUnknown;
namespace drawing {
class AbstractShape;
}

/// One shape, or the text in it. Getters answer what shows: own values, else those of style and theme.
/// Setters announce the change.
class KFormatItem {
public:
    KFormatItem();
    KFormatItem(drawing::AbstractShape *shape, bool text);
    /// A part of a text, of the shape when that is known.
    KFormatItem(drawing::AbstractShape *shape, zbase::tv_stdptr<IKTextRange> part);
    ~KFormatItem();
    KFormatItem(const KFormatItem &);
    KFormatItem &operator=(const KFormatItem &);

    drawing::AbstractShape *shape() const { return m_shape; }
    bool isText() const { return m_text; }
    /// The characters that are meant; null for shapes without text.
    zbase::tv_stdptr<IKTextRange> text() const;

    /// FillBackground for a shape that shows the slide's background.
    drawing::Fill fill() const;
    void setFill(const drawing::Fill &fill) const;
    /// Behind the characters of a text.
    void setHighlight(const drawing::Fill &fill) const;
    drawing::Outline line() const;
    void setLine(const drawing::Outline &line) const;
    drawing::EffectList effects() const;
    void setEffects(const drawing::EffectList &effects) const;
    drawing::Shape3D shape3D() const;
    void setShape3D(const drawing::Shape3D &shape) const;
    drawing::Scene3D scene3D() const;
    void setScene3D(const drawing::Scene3D &scene) const;

private:
    zbase::tv_stdptr<IKTextFont> font() const;
    void setFont(const std::function<void(IKTextFont *)> &change) const;
    drawing::AbstractShape *m_shape = nullptr;
    bool m_text = false;
    zbase::tv_stdptr<IKTextRange> m_part;
};

class KFormatItems {
public:
    KFormatItems() = default;
    /// The object answers IKShapeRange or IKShape. Groups stand for their members, except where the group itself has
    /// the property, as its place and size.
    static KFormatItems of(IUnknown *object, bool text, bool members = true);
    /// The shapes selected in the active view; null when there are none.
    static zbase::tv_stdptr<IKShapeRange> selectedRange(IKApplication *application);
    /// text: what is selected inside the edited text, nothing at a caret; else all text of the selected shapes.
    static KFormatItems ofSelection(IKApplication *application, bool text);
    /// Selection or caret of the text that is being edited; null when none is.
    static zbase::tv_stdptr<IKTextRange> editedText(IKApplication *application);

    bool isEmpty() const { return m_items.isEmpty(); }
    int count() const { return m_items.size(); }
    const QList<KFormatItem> &list() const { return m_items; }
    QList<drawing::AbstractShape *> shapes() const;
    KFormatItem first() const { return m_items.value(0); }

    /// What all have in common; invalid when they differ or there are none.
    QVariant common(const std::function<QVariant(const KFormatItem &)> &getter) const;
    /// One undo step; inside an open one it only gives that its name.
    void change(const QString &step, const std::function<void(const KFormatItem &)> &change) const;

private:
    QList<KFormatItem> m_items;
};
