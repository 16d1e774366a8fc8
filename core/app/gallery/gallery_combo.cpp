/*
 * Draws a box with the current entry of a gallery model and opens the model's list in a popup.
 * Clicks and keys on the box lead to showPopup, and a click in the list comes back through the
 * model's indexClicked to itemChosen, which moves the current index and tells listeners. Where
 * typing is allowed, a line edit lies in the same place as the line widget, takes the focus and
 * has its events pass through eventFilter first. m_popup tells whether the list is open, and
 * isPopuping, showPopup and painting go by it.
 */
#include "core/app/gallery/gallery_combo.h"

#include "core/app/command/command_widgets.h"
#include "core/app/command/command.h"
#include "core/app/popup/popup.h"
#include "core/app/popup/tool_tip.h"
#include "core/app/speech/speech.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/keys.h"

#include <QHelpEvent>
#include <QKeyEvent>
#include <QPainter>

namespace {

/// Shows one of its items. Where people can type, its edit has the keys.
class SpokenBox final : public Speaking {
public:
    explicit SpokenBox(const KGalleryComboBox *box)
        : m_box(box)
    {
    }
    QAccessible::Role role() const override { return QAccessible::Grouping; }
    int partCount() const override { return m_box->isEditable() ? 0 : 1; }
    SpokenPart part(int) const override
    {
        SpokenPart part;
        part.name = m_box->spokenValue();
        if (part.name.isEmpty())
            part.name = m_box->accessibleName(); // some show a picture only
        part.role = QAccessible::ComboBox;
        part.place = m_box->rect();
        return part;
    }
    // Gives -1 for an editable box, which has no parts, and 0 otherwise.
    int currentPart() const override { return partCount() - 1; }

private:
    const KGalleryComboBox *const m_box;
};

const bool speaks = speech::add<KGalleryComboBox, SpokenBox>();

}

KGalleryComboBoxLineWidget::KGalleryComboBoxLineWidget(KGalleryComboBox *box)
    : QWidget(box)
    , m_box(box)
{
    // Clicks go through to the box below, whose mousePressEvent opens the list.
    setAttribute(Qt::WA_TransparentForMouseEvents);
}

void KGalleryComboBoxLineWidget::paintEvent(QPaintEvent *)
{
    const KGalleryModelAbstractItem *item = m_box->model() ? m_box->model()->element(m_box->currentIndex()) : nullptr;
    if (!item || m_box->isEditable())
        return;
    const KSkinColors &c = KAppSkin::instance()->colors();
    QPainter painter(this);
    QRect text = rect().adjusted(px(2), 0, 0, 0);
    if (!item->icon().isNull()) {
        const QRect icon(text.left(), (height() - px(16)) / 2, px(16), px(16));
        item->icon().paint(&painter, icon, Qt::AlignCenter, isEnabled() ? QIcon::Normal : QIcon::Disabled);
        // setLeft moves the left edge alone, so the width used for eliding shrinks with it. With
        // px(n) equal to n, the icon covers 2 to 17 and the text starts at 22.
        text.setLeft(icon.right() + px(5));
    }
    painter.setPen(isEnabled() ? c.text : c.disabled);
    painter.drawText(text, Qt::AlignVCenter | Qt::AlignLeft, fontMetrics().elidedText(item->text(), Qt::ElideRight, text.width()));
}

KGalleryComboBox::KGalleryComboBox(QWidget *parent, int viewTypeNumber, bool, bool, bool, bool)
    : QWidget(parent)
    , m_line(new KGalleryComboBoxLineWidget(this))
{
    m_type.number = viewTypeNumber;
    setFocusPolicy(Qt::StrongFocus);
    setAttribute(Qt::WA_Hover);
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
}

KGalleryComboBox::~KGalleryComboBox() = default;

void KGalleryComboBox::setModel(KGalleryAbstractModel *model, KGalleryViewType type, bool owned)
{
    // The former model may live on elsewhere, and its signals must no longer reach this box. It
    // isn't deleted here.
    if (m_model)
        disconnect(m_model, nullptr, this, nullptr);
    m_model = model;
    m_type = type;
    if (!model)
        return;
    if (owned)
        model->setParent(this);
    connect(model, &KGalleryAbstractModel::indexClicked, this, &KGalleryComboBox::itemChosen);
    connect(model, &KGalleryAbstractModel::currentIndexChanged, this, [this] { m_line->update(); });
}

int KGalleryComboBox::currentIndex() const
{
    return m_model ? m_model->currentIndex() : -1;
}

QString KGalleryComboBox::spokenValue() const
{
    const KGalleryModelAbstractItem *item = m_model ? m_model->element(currentIndex()) : nullptr;
    return item ? item->spokenName() : QString();
}

void KGalleryComboBox::setCurrentIndex(int index, bool notify)
{
    if (!m_model || index == m_model->currentIndex())
        return;
    m_model->setCurrentIndex(index);
    if (m_edit)
        m_edit->setText(m_model->element(index) ? m_model->element(index)->text() : QString());
    m_line->update();
    if (notify)
        Q_EMIT currentIndexChanged(index);
}

void KGalleryComboBox::itemChosen(int index)
{
    KGalleryModelAbstractItem *item = m_model->element(index);
    setCurrentIndex(index);
    // Sent even when the index was current already, so choosing the same entry again still has an
    // effect; setCurrentIndex does nothing in that case.
    Q_EMIT indexClicked(item);
}

void KGalleryComboBox::setEditable(bool editable)
{
    if (editable == isEditable())
        return;
    if (!editable) {
        delete m_edit;
        return;
    }
    m_edit = new QLineEdit(this);
    m_edit->setFrame(false);
    setFocusProxy(m_edit);
    m_edit->installEventFilter(this);
    connect(m_edit, &QLineEdit::textEdited, this, &KGalleryComboBox::textEdited);
    // Needed when the box is on screen already, since Qt doesn't show children that are added
    // later. The resize call then puts the edit in its place.
    m_edit->show();
    resizeEvent(nullptr);
}

void KGalleryComboBox::setLineWidget(KGalleryComboBoxLineWidget *widget)
{
    // resizeEvent uses the line widget without a check, so the new one must not be null.
    delete m_line;
    m_line = widget;
    resizeEvent(nullptr);
}

bool KGalleryComboBox::isPopuping() const
{
    return m_popup;
}

void KGalleryComboBox::setDefaultCommand(KCommand *command)
{
    m_command = command;
    if (!command)
        return;
    command->attachWidget(this);
    followCommand(this, command);
}

QSize KGalleryComboBox::sizeHint() const
{
    return QSize(px(140), px(24));
}

void KGalleryComboBox::resizeEvent(QResizeEvent *)
{
    // Keeps clear of the frame and, on the right, of the arrow. At a scale of 1 a box of 144 by 24
    // leaves 122 by 22.
    const QRect inner = rect().adjusted(px(4), 1, -px(18), -1);
    m_line->setGeometry(inner);
    if (m_edit)
        m_edit->setGeometry(inner);
}

void KGalleryComboBox::showPopup()
{
    if (m_popup || !m_model || !isEnabled())
        return;
    // Runs before the views are made, so that what the command changes in the model is in the list
    // from the start.
    if (m_command)
        m_command->beforePopup();
    m_popup = new KPopupWidgetEx(this);
    auto *views = new KFixedScrollGalleryView(m_model, m_type, m_popup);
    m_list = views->scrollView();
    m_list->setMaxHeight(m_maxRows * px(28));
    // The wider of the two counts: for a box of 144, a popup width of 280 gives 280, and the
    // default of 0 gives 142.
    m_list->setMinimumWidth(qMax(width() - 2, m_popupWidth));
    m_list->setGalleryViewWidth(qMax(width() - 2, m_popupWidth));
    addFixedItems(views);
    connect(views, &KFixedScrollGalleryView::fixedIdxClick, this, &KGalleryComboBox::onFixedItemClicked);
    m_popup->setContentWidget(views);
    connect(m_popup, &KPopupWidget::aboutToHide, this, [this] {
        // Deleted later, because the popup is still sending this signal. m_popup is cleared before
        // popupHidden, so that listeners already find isPopuping false.
        m_popup->deleteLater();
        m_popup = nullptr;
        update();
        Q_EMIT popupHidden();
        returnKeys(this);
    });
    m_popup->showAt(KPopupWidget::getWidgetGlobalRect(this));
    m_list->setFocus();
    update();
    Q_EMIT popupShown();
}

void KGalleryComboBox::hidePopup()
{
    if (m_popup)
        m_popup->forceClose();
}

bool KGalleryComboBox::event(QEvent *event)
{
    if (event->type() == QEvent::ToolTip && m_command
        && KToolTip::showForCommand(m_command, this, static_cast<QHelpEvent *>(event)->globalPos()))
        return true;
    return QWidget::event(event);
}

bool KGalleryComboBox::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::FocusIn || event->type() == QEvent::FocusOut) {
        update(); // the frame tells who has the keys
        // Copied at each focus change, as the name of the box may be set after the edit was made,
        // and the edit is what gets read out.
        m_edit->setAccessibleName(accessibleName());
    }
    return QWidget::eventFilter(watched, event);
}

void KGalleryComboBox::paintEvent(QPaintEvent *)
{
    QStyleOptionComboBox option;
    option.initFrom(this);
    // While the list is open the keys are in it, yet the frame has to go on looking active.
    if (m_popup || (m_edit && m_edit->hasFocus()))
        option.state |= QStyle::State_HasFocus;
    QPainter painter(this);
    style()->drawComplexControl(QStyle::CC_ComboBox, &option, &painter, this);
}

void KGalleryComboBox::mousePressEvent(QMouseEvent *event)
{
    if (event->button() == Qt::LeftButton)
        showPopup();
}

void KGalleryComboBox::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Down || event->key() == Qt::Key_F4)
        showPopup();
    else
        QWidget::keyPressEvent(event);
}
