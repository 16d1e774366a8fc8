#pragma once
// A box whose list is made of groups, and the one that chooses a colour.
#include "core/app/gallery/colors.h"
#include "core/app/gallery/gallery_combo.h"

/// Items of a gallery that belong together and keep their place among the other groups.
class KGalleryGroup : public QObject {
    Q_OBJECT
public:
    /// separated: a line stands before the group.
    explicit KGalleryGroup(KGalleryAbstractModel *model, bool separated = false);

    KGalleryAbstractModel *model() const { return m_model; }
    int count() const { return m_items.size(); }
    KGalleryModelAbstractItem *item(int index) const { return m_items.value(index); }
    int indexOf(const KGalleryModelAbstractItem *item) const;
    void pushItem(KGalleryModelAbstractItem *item);
    /// Removes the first item.
    void popItem();
    void clear();
    bool isVisible() const { return m_visible; }
    void setVisible(bool visible);
    bool isChecked(int index) const;
    /// Checking an item makes it the current one of the whole gallery.
    void setChecked(int index, bool checked, bool notify = false);
    /// Paints an item outside the list, as the box itself does; false leaves it to the box.
    virtual bool paintItem(QPainter *painter, const QRect &rect, int index);

Q_SIGNALS:
    void itemClick(KGalleryModelAbstractItem *item);

private:
    int place() const;

    KGalleryAbstractModel *m_model;
    QVector<QPointer<KGalleryModelAbstractItem>> m_items;
    QPointer<KxSeparatorItem> m_separator;
    int m_order;
    bool m_visible = true;
};

/// Draws the face of a box in place of the box; false when it doesn't.
class KxCustomComboEditFieldDraw {
public:
    virtual ~KxCustomComboEditFieldDraw() = default;
    virtual bool drawEditField(KGalleryComboBox *box, QPainter *painter, const QRect &rect) = 0;
};

class KGalleryGroupCombobox : public KGalleryComboBox {
    Q_OBJECT
public:
    explicit KGalleryGroupCombobox(QWidget *parent = nullptr, bool = false);

    /// Rows: how many the list shows before it scrolls.
    void addGroup(KGalleryGroup *group, int rows = 0);
    KGalleryGroup *groupOf(const KGalleryModelAbstractItem *item) const;
    void setEditFieldDraw(KxCustomComboEditFieldDraw *draw);
    KxCustomComboEditFieldDraw *editFieldDraw() const { return m_draw; }

protected:
    void itemChosen(int index) override;

private:
    QVector<KGalleryGroup *> m_groups;
    KxCustomComboEditFieldDraw *m_draw = nullptr;
};

/// Colours with names.
class KColorGroup : public KGalleryGroup {
    Q_OBJECT
public:
    using KGalleryGroup::KGalleryGroup;
    void addColor(const KThemeColorItem &color, const QString &tip);
    /// An invalid colour selects nothing.
    int indexOfColor(const KThemeColorItem &color) const;
};

class KColorCtrl : public KGalleryGroupCombobox {
    Q_OBJECT
public:
    explicit KColorCtrl(QWidget *parent = nullptr);

    KGalleryGroup *getAutoColor() const { return m_auto; }
    KColorGroup *getSchemeColors() const { return m_scheme; }
    KColorGroup *getPaletteColors() const { return m_palette; }
    KColorGroup *getExtraColors() const { return m_extra; }
    KGalleryGroup *getMoreColor() const { return m_more; }
    KGalleryGroup *getFillEffect() const { return m_effect; }
    KGalleryGroup *getSnapperColorItem() const { return m_snapper; }

protected:
    void makeGroups();
    KGalleryGroup *m_auto = nullptr, *m_more = nullptr, *m_effect = nullptr, *m_snapper = nullptr;
    KColorGroup *m_scheme = nullptr, *m_palette = nullptr, *m_extra = nullptr;
};

class KColorCombobox : public KColorCtrl {
    Q_OBJECT
public:
    explicit KColorCombobox(QWidget *parent = nullptr);

    /// draw: paints the face; null leaves it to the box.
    void init(KxCustomComboEditFieldDraw *draw, bool, bool);
    const KThemeColorItem &currentColor() const { return m_color; }
    /// True when the colour changed. notify: sends currentColorChanged.
    virtual bool setCurrentColor(const KThemeColorItem &color, bool notify, bool = false);
    /// Shapes that differ.
    void setMixed();
    void showPopup() override;
    QString spokenValue() const override;

Q_SIGNALS:
    void currentColorChanged(const KThemeColorItem &color);
    /// The user confirmed the one that was there.
    void sameColorSet(const QColor &color);

protected:
    void itemChosen(int index) override;

private:
    KThemeColorItem m_color;
};

/// The usual face: the colour as a rectangle that fills the box.
class KxColorRectDraw : public KxCustomComboEditFieldDraw {
public:
    static KxColorRectDraw *instance();
    bool drawEditField(KGalleryComboBox *box, QPainter *painter, const QRect &rect) override;
};
