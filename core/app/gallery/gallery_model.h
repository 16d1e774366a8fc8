#pragma once
#include <QIcon>
#include <QObject>
#include <QPointer>
#include <QRect>
#include <QVariant>
#include <QVector>

class KCommand;
class KGalleryAbstractModel;
class QPainter;
struct IKApplication;

/// Where items are drawn: a drop-down (0) or the ribbon itself (1). -1 means unset.
struct KGalleryViewType {
    enum Number { DropDown = 0, Inline = 1 };
    int number = DropDown;
    bool flag = false;
    int columns = -1;
    int rows = -1;
};

class KGalleryModelAbstractItem : public QObject {
    Q_OBJECT
public:
    using ViewType = KGalleryViewType;

    explicit KGalleryModelAbstractItem(KGalleryAbstractModel *model);

    KGalleryAbstractModel *model() const { return m_model; }
    virtual QSize sizeHint(ViewType type) const;
    virtual void drawItem(QPainter *painter, const QRect &rect, ViewType type);
    /// The frame of hovered and chosen items.
    virtual void drawBackGround(QPainter *painter, const QRect &rect, ViewType type);
    virtual void drawContent(QPainter *painter, const QRect &rect, ViewType type);
    void drawUniformBackground(QPainter *painter, const QRect &rect);

    QString text() const { return m_text; }
    void setText(const QString &text) { m_text = text; }
    /// Shown beside the mouse.
    virtual QString detail() const { return m_detail; }
    void setDetail(const QString &detail) { m_detail = detail; }
    /// What people hear: its words, else those of its tip.
    virtual QString spokenName() const { return m_text.isEmpty() ? detail() : m_text; }
    QIcon icon() const { return m_icon; }
    void setIcon(const QIcon &icon) { m_icon = icon; }
    int groupIndex() const { return m_group; }
    void setGroupIndex(int group) { m_group = group; }
    /// Begins a row.
    bool isToNewLine() const { return m_newLine; }
    void setToNewLine(bool on) { m_newLine = on; }
    virtual bool isVisible(ViewType = {}) const { return m_visible; }
    void setVisible(bool visible);
    bool isEnabled() const { return m_enabled; }
    void setEnabled(bool enabled);
    bool isChecked() const { return m_checked; }
    void setChecked(bool checked);
    bool isHovered() const;
    /// False for headings and separators.
    virtual bool isSelectable() const { return true; }
    KCommand *contextMenuCommand() const { return m_menu; }
    void setContextMenuCommand(KCommand *command) { m_menu = command; }
    // Pixels to the next item.
    int hSpace() const { return m_hSpace; }
    void setHSpace(int space) { m_hSpace = space; }
    int vSpace() const { return m_vSpace; }
    void setVSpace(int space) { m_vSpace = space; }
    /// Stays where it is when the others scroll.
    bool isFixed() const { return m_fixed; }
    void statusChanged();

private:
    KGalleryAbstractModel *m_model;
    QString m_text, m_detail;
    QIcon m_icon;
    QPointer<KCommand> m_menu;
    int m_group = 0, m_hSpace = 0, m_vSpace = 0;
    bool m_newLine = false, m_visible = true, m_enabled = true, m_checked = false, m_fixed = false;
};

/// A heading that takes a row of its own. The ribbon has no room for it.
class KGalleryModelTitleItem : public KGalleryModelAbstractItem {
    Q_OBJECT
public:
    KGalleryModelTitleItem(const QString &text, KGalleryAbstractModel *model);
    bool isVisible(ViewType type = {}) const override { return type.number != ViewType::Inline && KGalleryModelAbstractItem::isVisible(type); }
    QSize sizeHint(ViewType type) const override;
    void drawItem(QPainter *painter, const QRect &rect, ViewType type) override;
    bool isSelectable() const override { return false; }
};

/// A row of text that acts like a button.
class KGalleryModelButtonItem : public KGalleryModelAbstractItem {
    Q_OBJECT
public:
    KGalleryModelButtonItem(const QString &text, KGalleryAbstractModel *model);
    QSize sizeHint(ViewType type) const override;
    void drawContent(QPainter *painter, const QRect &rect, ViewType type) override;
};

/// An entry that stands in the description file.
class KxStaticGalleryModelItem : public KGalleryModelAbstractItem {
    Q_OBJECT
public:
    KxStaticGalleryModelItem(KGalleryAbstractModel *model, const QString &index, const QString &value = QString());
    QString getIndex() const { return m_index; }
    QString value() const { return m_value; }

private:
    QString m_index, m_value;
};

/// The items of a gallery and which of them is current and under the pointer.
class KGalleryAbstractModel : public QObject {
    Q_OBJECT
public:
    KGalleryAbstractModel(IKApplication *application, QObject *parent);
    ~KGalleryAbstractModel() override;

    IKApplication *coreApplication() const { return m_application; }

    int count() const { return m_items.size(); }
    KGalleryModelAbstractItem *element(int index) const { return m_items.value(index); }
    int indexOf(const KGalleryModelAbstractItem *item) const;
    void addElement(KGalleryModelAbstractItem *item);
    void insertElement(int index, KGalleryModelAbstractItem *item);
    void removeElement(int index, bool deleteIt = true);
    void addHeader(const QString &text);
    void addSpacing(int height = 6);
    virtual void clear();
    /// Items for each row; 0 lets them flow.
    int columns() const { return m_columns; }
    void setColumns(int columns) { m_columns = columns; }
    /// The next showing prepares the items again.
    void setDirty(bool dirty = true) { m_dirty = dirty; }
    /// Runs prepareItems() when the model is empty or dirty.
    void fetchItems();
    void changed();

    void setCurrentIndex(int index);
    int currentIndex() const { return m_current; }
    int hoveredIndex() const { return m_hovered; }
    void clearSelectStatus() { setCurrentIndex(-1); }

    virtual bool isEnable() const { return true; }
    /// Makes the items; asked again at the next showing while it answers false.
    virtual bool prepareItems() { return true; }
    virtual void on_galleryView_show() { }
    virtual void on_galleryView_hide() { }
    /// True when the click counted.
    virtual bool clickIndex(int index);
    /// True when somebody listens to double clicks; else the second click is one like the first.
    bool doubleClickIndex(int index);
    virtual void hoverIndex(int index);
    virtual bool isFixedSize() const { return false; }
    virtual void copyProperty(KGalleryAbstractModel *other);
    virtual void resetDeviceDependentResources();
    virtual QColor getBackColor(bool, bool) const;

Q_SIGNALS:
    void indexClicked(int index);
    void indexDblClicked(int index);
    void indexHovered(int index); ///< -1 when the pointer leaves
    void currentIndexChanged(int index);
    void statusChanged(int index);
    void itemsChanged();

private:
    bool canChoose(int index) const;

    IKApplication *m_application;
    QVector<KGalleryModelAbstractItem *> m_items;
    int m_current = -1, m_hovered = -1, m_columns = 0;
    bool m_dirty = true, m_fetches = false;
};
