/*
 * Keeps, for each slide, which kinds of shapes its filter lets through, and offers them as a list
 * to check. currentSlideFilterState finds or creates the state of the current slide, the model
 * turns it into rows, and the view passes clicks and keys on to the model. Row 0 stands for all
 * kinds, and row n for the kind at n - 1. The states live in one registry until their slide or
 * presentation goes, and the model changes them in place.
 */
#include "vyn/ui/formatting/selection_filter.h"

#include "core/app/application/idle.h"
#include "core/app/popup/popup.h"
#include "core/app/style/draw_help.h"
#include "core/base/notify.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/slides/slide.h"

#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QStyledItemDelegate>

#include <map>

namespace {

/// The choices for all slides of all presentations.
class FilterRegistry final : public IKCoreNotifyFilter {
public:
    ShapeKindFilter *filterStateFor(KVPresentation *presentation, ISlideBase *slide)
    {
        // Has to be asked before the next statement creates the entry: the registry registers
        // itself once with each presentation, when its first slide is looked up.
        if (!m_states.count(presentation))
            presentation->RegisterNotifyFilter(this);
        // Creates an empty state at the first request. Elements of a std::map stay where they are
        // when others are added, so the pointer holds until OnFilterNotify erases the slide or its
        // presentation.
        return &m_states[presentation][slide];
    }

private:
    int OnFilterNotify(zavNotify *notify) override
    {
        const auto found = m_states.find(notify->sender);
        if (found != m_states.end() && notify->code == NotifySlideGone) {
            // The argument carries an ISlide pointer as a number. It has to become that type again
            // before the step to the base, whose address may differ, or the key wouldn't match.
            found->second.erase(static_cast<ISlideBase *>(reinterpret_cast<ISlide *>(notify->arg)));
        } else if (found != m_states.end() && notify->code == NotifyDocumentGoing) {
            notify->sender->UnRegisterNotifyFilter(this);
            // If the entry stayed, a later presentation at the same address would inherit its
            // choices and, being found in the map, would not be registered with.
            m_states.erase(found);
        }
        return 1;
    }

    std::map<IKCoreObject *, std::map<ISlideBase *, ShapeKindFilter>> m_states; ///< of each presentation
};

/// A sign for what is listed, the name, and under the mouse the button.
class KxVynSelectShapeFilterDelegate : public QStyledItemDelegate {
public:
    explicit KxVynSelectShapeFilterDelegate(KxVynSelectShapeFilterListView *view)
        : QStyledItemDelegate(view)
        , m_view(view)
    {
    }
    QSize sizeHint(const QStyleOptionViewItem &option, const QModelIndex &) const override
    {
        return { px(200), option.fontMetrics.height() + px(10) };
    }
    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        const KSkinColors &c = KAppSkin::instance()->colors();
        const bool isHovered = option.state & QStyle::State_MouseOver;
        // The mouse handlers of the view use the same function, so the area that is drawn and the
        // area that reacts agree.
        const QRect button = m_view->buttonRect(index.row(), option.rect);
        if (isHovered || m_view->currentIndex() == index)
            painter->fillRect(option.rect, c.hover);
        if (isHovered) {
            // The option only tells that the mouse is over the row, so whether it is over the
            // button is asked of the cursor at the time of painting.
            const bool isOn = button.contains(m_view->viewport()->mapFromGlobal(QCursor::pos()));
            KDrawHelper::drawBackGroundPlus(painter, button.adjusted(0, px(3), -px(4), -px(3)), isOn ? c.accent : c.field, c.accent, px(3));
            KDrawHelpFunc::drawColorText(painter, button.adjusted(0, 0, -px(4), 0), Qt::AlignCenter,
                KxVynSelectShapeFilterListView::buttonText(index.row()), isOn ? c.accentText : c.accent);
        }
        QStyleOption sign;
        const int side = px(14), state = index.data(Qt::CheckStateRole).toInt();
        sign.rect = QRect(option.rect.left() + px(8), option.rect.center().y() - side / 2, side, side);
        // Row 0 can be partly checked, when some kinds are listed and others not; the style draws
        // that as State_NoChange.
        sign.state = QStyle::State_Enabled
            | (state == Qt::Checked           ? QStyle::State_On
                    : state == Qt::Unchecked  ? QStyle::State_Off
                                              : QStyle::State_NoChange);
        m_view->style()->drawPrimitive(QStyle::PE_IndicatorItemViewItemCheck, &sign, painter, m_view);
        // Before scaling, the text starts 30 in and ends 4 before the button, as 30 + (b - 34) = b
        // - 4. The room is kept while the button is hidden, so names don't change their length
        // under the mouse.
        const QRect text(option.rect.left() + px(30), option.rect.top(), button.left() - px(34) - option.rect.left(), option.rect.height());
        KDrawHelpFunc::drawColorText(painter, text, Qt::AlignLeft | Qt::AlignVCenter,
            option.fontMetrics.elidedText(index.data().toString(), Qt::ElideRight, text.width()), c.text);
    }

private:
    KxVynSelectShapeFilterListView *m_view;
};

}

ShapeKindFilter *currentSlideFilterState()
{
    static FilterRegistry registry;
    KVApplication *program = KVApplication::getInstance();
    KVPresentation *presentation = program ? program->activePresentation() : nullptr;
    const auto slide = selection::slide();
    // Null without a presentation or a slide; a model with a null state ignores toggling and
    // selecting.
    return presentation && slide ? registry.filterStateFor(presentation, slide.get()) : nullptr;
}

KxVynSelectShapeFilterModel::KxVynSelectShapeFilterModel(ShapeKindFilter *state, const QList<ShapeKind> &kinds, QObject *parent)
    : QAbstractListModel(parent)
    , m_state(state)
    , m_kinds(kinds)
{
}

int KxVynSelectShapeFilterModel::rowCount(const QModelIndex &) const
{
    return m_kinds.size() + 1;
}

QVariant KxVynSelectShapeFilterModel::data(const QModelIndex &index, int role) const
{
    if (!index.isValid())
        return {};
    if (role == Qt::DisplayRole)
        return index.row() ? shapeKindName(m_kinds[index.row() - 1]) : tr("All Shapes");
    if (role != Qt::CheckStateRole)
        return {};
    if (index.row())
        return isListed(m_kinds[index.row() - 1]) ? Qt::Checked : Qt::Unchecked;
    const auto listed = std::count_if(m_kinds.begin(), m_kinds.end(), [this](ShapeKind kind) { return isListed(kind); });
    // With three kinds, two listed give a partial check and none gives no check. With no kinds at
    // all 0 equals 0, and the row is checked.
    return listed == m_kinds.size() ? Qt::Checked : listed ? Qt::PartiallyChecked : Qt::Unchecked;
}

void KxVynSelectShapeFilterModel::toggleRow(const QModelIndex &index)
{
    if (!m_state || !index.isValid())
        return;
    // A partly checked row 0 isn't Checked, so toggling it first shows all kinds; only from the
    // full check does it hide them all.
    const bool show = data(index, Qt::CheckStateRole).toInt() != Qt::Checked;
    // One loop for both cases: row 0 runs from 1 to the last kind, while row 3 runs from 3 to 3.
    for (int row = index.row() ? index.row() : 1; row <= (index.row() ? index.row() : m_kinds.size()); ++row)
        m_state->setKindVisible(m_kinds[row - 1], show);
    announce();
}

void KxVynSelectShapeFilterModel::selectOnlyRow(const QModelIndex &index)
{
    if (!m_state || !index.isValid())
        return;
    // Row 0 makes every kind visible, which clears the filter. Row 2 of three gives hidden,
    // visible, hidden.
    for (int row = 1; row <= m_kinds.size(); ++row)
        m_state->setKindVisible(m_kinds[row - 1], !index.row() || row == index.row());
    announce();
}

KxVynSelectShapeFilterListView::KxVynSelectShapeFilterListView(KxVynSelectShapeFilterModel *model, QWidget *parent)
    : QListView(parent)
    , m_filter(model)
{
    setModel(model);
    setItemDelegate(new KxVynSelectShapeFilterDelegate(this));
    setFrameShape(NoFrame);
    // The marked row is the current index, which the delegate paints itself, so the view's own
    // selection isn't needed.
    setSelectionMode(NoSelection);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    // Without tracking, moves would arrive only while a mouse button is held, and the cursor
    // wouldn't change over the row's button.
    setMouseTracking(true);
    viewport()->setAttribute(Qt::WA_Hover);
}

QString KxVynSelectShapeFilterListView::buttonText(int row)
{
    return row ? tr("Select This") : tr("Clear Filter");
}

QRect KxVynSelectShapeFilterListView::buttonRect(int row, const QRect &item) const
{
    // The width follows the text, so row 0 has a button of another size than the rows of kinds.
    const int width = fontMetrics().horizontalAdvance(buttonText(row)) + px(20);
    return QRect(viewport()->width() - width, item.top(), width, item.height());
}

QSize KxVynSelectShapeFilterListView::sizeHint() const
{
    // The scroll bars are off, so the height has to hold all rows. The delegate gives each row the
    // same height for the same font, and row 0 always exists, so it can stand for the others.
    return { qMax(px(230), parentWidget() ? parentWidget()->width() : 0), model()->rowCount() * sizeHintForRow(0) };
}

void KxVynSelectShapeFilterListView::mousePressEvent(QMouseEvent *event)
{
    const QModelIndex row = indexAt(event->pos());
    if (event->button() != Qt::LeftButton || !row.isValid())
        return;
    setCurrentIndex(row);
    // A click beside the button only toggles the kind and leaves the list open, so several can be
    // changed in one go; the button also asks for the popup to close.
    if (!buttonRect(row.row(), visualRect(row)).contains(event->pos()))
        return m_filter->toggleRow(row);
    m_filter->selectOnlyRow(row);
    KEvent close(ClosePopupEvent);
    sendPropagatedEvent(this, &close, false);
}

void KxVynSelectShapeFilterListView::mouseMoveEvent(QMouseEvent *event)
{
    const QModelIndex row = indexAt(event->pos());
    // The row is tested first, as below the last row there is no item to measure a button for.
    const bool isOnButton = row.isValid() && buttonRect(row.row(), visualRect(row)).contains(event->pos());
    viewport()->setCursor(isOnButton ? Qt::PointingHandCursor : Qt::ArrowCursor);
    QListView::mouseMoveEvent(event);
}

void KxVynSelectShapeFilterListView::keyPressEvent(QKeyEvent *event)
{
    // The current index may be invalid when no row has been reached yet; the model ignores such an
    // index.
    if (event->key() == Qt::Key_Space)
        m_filter->toggleRow(currentIndex());
    else if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        m_filter->selectOnlyRow(currentIndex());
    else
        QListView::keyPressEvent(event);
}
