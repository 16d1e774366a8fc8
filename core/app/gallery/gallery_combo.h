/*
 * Declares a box that shows one entry of a gallery model and opens the others as a list, and a
 * template that lets such a box shrink to a button in a ribbon. The box refers to its model,
 * command, popup and edit through guarded pointers, which read as null once the object is
 * destroyed. Subclasses change what a choice does through virtual methods, while the template
 * replaces size and painting and leaves opening the list to the box.
 */
#pragma once
#include "core/app/gallery/gallery_view.h"

#include "core/app/command/command.h"
#include "core/app/popup/popup.h"

#include <QLineEdit>
#include <QPainter>

/// The part of a gallery box that shows the current item.
class KGalleryComboBoxLineWidget : public QWidget {
    Q_OBJECT
public:
    // Naming the class in the parameter also declares it for m_box below, as its definition comes
    // later.
    explicit KGalleryComboBoxLineWidget(class KGalleryComboBox *box);

protected:
    void paintEvent(QPaintEvent *event) override;
    KGalleryComboBox *m_box;
};

/// A box whose list is a gallery.
class KGalleryComboBox : public QWidget {
    Q_OBJECT
public:
    // The unnamed flags are accepted and have no effect.
    explicit KGalleryComboBox(QWidget *parent = nullptr, int viewTypeNumber = 0, bool = false, bool = false, bool = false, bool = false);
    ~KGalleryComboBox() override;

    KGalleryAbstractModel *model() const { return m_model; }
    // With owned set, the box becomes the model's parent and destroys it along with itself;
    // otherwise its lifetime is up to the caller.
    void setModel(KGalleryAbstractModel *model, KGalleryViewType type = {}, bool owned = false);
    int currentIndex() const;
    void setCurrentIndex(int index, bool notify = true);
    /// What people hear of what it shows.
    virtual QString spokenValue() const;
    bool isEditable() const { return m_edit; }
    void setEditable(bool editable);
    // Null unless the box is editable.
    QLineEdit *lineEdit() const { return m_edit; }
    KGalleryComboBoxLineWidget *lineWidget() const { return m_line; }
    void setLineWidget(KGalleryComboBoxLineWidget *widget);
    void setFixedWidth2(int width) { setFixedWidth(width); }
    bool isPopuping() const;
    KCommand *command() const { return m_command; }
    virtual void setDefaultCommand(KCommand *command);
    /// Rows of the list before it scrolls.
    void setMaxViewNum(int count) { m_maxRows = count; }
    /// Of the list, when it needs more room than the box.
    void setPopupWidth(int width) { m_popupWidth = width; }

    QSize sizeHint() const override;

public Q_SLOTS:
    virtual void showPopup();
    virtual void hidePopup();

Q_SIGNALS:
    void currentIndexChanged(int index);
    // The item can be null, and it may live only during the call, as with names that
    // KxGalleryFontComboBox doesn't find in its list. Slots have to copy what they want to keep.
    void indexClicked(KGalleryModelAbstractItem *item);
    void textEdited(const QString &text);
    void popupShown();
    void popupHidden();

protected:
    bool event(QEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    virtual void itemChosen(int index);
    /// Entries below the list that don't scroll with it.
    virtual void addFixedItems(KFixedScrollGalleryView *) { }
    virtual void onFixedItemClicked(KGalleryModelAbstractItem *) { }

private:
    QPointer<KGalleryAbstractModel> m_model;
    QPointer<KCommand> m_command;
    QPointer<KPopupWidget> m_popup;
    QPointer<KScrollGalleryView> m_list;
    KGalleryComboBoxLineWidget *m_line;
    QPointer<QLineEdit> m_edit;
    KGalleryViewType m_type;
    int m_maxRows = 12, m_popupWidth = 0;
};

/// A gallery box that becomes a drop-down button where its ribbon group is short of room.
template <class Box>
class KComboBoxBase : public Box, public KRibbonItem {
public:
    using Box::Box;

    // An icon alone decides when there is one. Otherwise the text counts: at a scale of 1, a
    // caption of 60 by 15 gives 78 by 21.
    QSize compactSize() const
    {
        const KCommand *command = this->command();
        if (command && !command->icon().isNull())
            return QSize(px(36), px(24));
        return this->fontMetrics().size(Qt::TextSingleLine, command ? command->getDrawText() : QString()) + QSize(px(18), px(6));
    }
    QSize itemSize(KItemForm form) const override
    {
        if (form == KItemForm::Small)
            return compactSize();
        // While compact, the minimum and maximum both equal the compact size, so the full size
        // can't be worked out and the stored one is used. Box::sizeHint is called by its full
        // name, because a virtual call would come back here through sizeHint without end.
        return m_isCompact ? m_full : Box::sizeHint().expandedTo(this->minimumSize()).boundedTo(this->maximumSize());
    }
    void setItemForm(KItemForm form) override
    {
        const bool isCompact = form == KItemForm::Small;
        if (isCompact == m_isCompact)
            return;
        // Has to be taken before m_isCompact changes and setFixedSize overwrites the limits; after
        // that, itemSize would just return the old m_full.
        if (isCompact)
            m_full = itemSize(KItemForm::Medium);
        m_isCompact = isCompact;
        this->setFixedSize(isCompact ? compactSize() : m_full);
        this->lineWidget()->setVisible(!isCompact);
        if (this->lineEdit())
            this->lineEdit()->setVisible(!isCompact);
    }
    QSize sizeHint() const override { return itemSize(m_isCompact ? KItemForm::Small : KItemForm::Medium); }

protected:
    void paintEvent(QPaintEvent *event) override
    {
        if (!m_isCompact)
            return Box::paintEvent(event);
        KStyleOptionToolButton option;
        option.initFrom(this);
        option.font = this->font();
        option.subControls = QStyle::SC_ToolButton;
        option.arrow = KStyleOptionToolButton::MenuArrow;
        option.state.setFlag(QStyle::State_Sunken, this->isPopuping());
        option.iconSize = KQIVStyle::dpiScaledSize(QSize(16, 16));
        if (const KCommand *command = this->command()) {
            option.icon = command->icon();
            option.text = command->getDrawText();
        }
        // The same choice as in compactSize, so that what is drawn matches the size that was
        // reserved.
        option.toolButtonStyle = option.icon.isNull() ? Qt::ToolButtonTextOnly : Qt::ToolButtonIconOnly;
        QPainter painter(this);
        this->style()->drawComplexControl(QStyle::CC_ToolButton, &option, &painter, this);
    }

private:
    bool m_isCompact = false;
    QSize m_full;
};
