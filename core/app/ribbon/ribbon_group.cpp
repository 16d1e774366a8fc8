/*
 * Lays out the pages of the ribbon: rows of groups that give up width step by step as the window
 * narrows. KRbPage::fit asks the wanted groups for their widths in several forms, picks forms that
 * fit, and hands out geometry and form. A group turns the entries of its command into cells once,
 * and arrange computes their places both for measuring and for applyLayout. Widths are cached in
 * m_widths and have to be set to 0 when a cell, the font or the style changes them; layoutChanged
 * then has the page fit again through a posted event.
 */
#include "core/app/ribbon/ribbon_group.h"

#include "core/app/application/idle.h"
#include "core/app/command/command.h"
#include "core/app/command/command_widgets.h"
#include "core/app/popup/popup.h"
#include "core/app/style/draw_help.h"
#include "core/app/style/icon_loader.h"

#include <QCoreApplication>
#include <QLabel>
#include <QMap>
#include <QPainter>
#include <QWheelEvent>

namespace {

// The height of a row and the padding at each side are unscaled; px and rowPx scale them where
// they are used.
constexpr int RowHeight = 24, RowCount = 3, Padding = 6;

/// Opens the dialog of a group; looks alike everywhere.
class LauncherButton : public KToolButton {
public:
    using KToolButton::KToolButton;
    void syncCommand() override
    {
        // The base comes first, so that the icon and size set below replace whatever it takes from
        // the command.
        KToolButton::syncCommand();
        setIcon(KIconLoader::instance()->load(QStringLiteral("DialogLauncher")));
        setIconSize(KQIVStyle::dpiScaledSize({ 12, 12 }));
    }
};

/// A group that has no room in the ribbon.
class GroupPopup : public KPopupWidgetEx {
public:
    using KPopupWidgetEx::KPopupWidgetEx;

private:
    /// Only presses beside it come here. They may select something else, which a typed number isn't meant for.
    void mousePressEvent(QMouseEvent *event) override
    {
        // A field that loses the focus can finish what was typed. This has to come before the base
        // class handles the press.
        if (QWidget *field = focusWidget())
            field->clearFocus();
        // Null stands for all receivers. Without this, commands posted by the field would wait for
        // the event loop and run after whatever the press sets off.
        QCoreApplication::sendPostedEvents(nullptr, RunCommandEvent);
        KPopupWidgetEx::mousePressEvent(event);
    }
};

int rowTop(int row, int rows)
{
    // With rows of 24 and a content height of 74, three rows leave 2 free, one between each pair,
    // so they start at 0, 25 and 50. Two rows leave 26, split in three: they start at 26 / 3 = 8
    // and 52 / 3 + 24 = 41.
    const int free = KRbGroup::contentHeight() - rows * rowPx(RowHeight);
    // Two rows stand apart as if there were a third gap above and below them.
    return rows >= RowCount ? row * (rowPx(RowHeight) + free / (rows - 1)) : (row + 1) * free / (rows + 1) + row * rowPx(RowHeight);
}

KItemForm declaredForm(const KCommand *command)
{
    const QString size = command->property("size").toString();
    // A missing property or another word, corner included, counts as medium.
    return size == QLatin1String("large") ? KItemForm::Large : size == QLatin1String("small") ? KItemForm::Small : KItemForm::Medium;
}

}

KRbGroup::KRbGroup(KAbstractListCommand *command, QWidget *parent)
    : QWidget(parent)
    , m_command(command)
{
    setObjectName(command->commandName());
    addCells();
    connect(command, &KCommand::changed, this, [this] { Q_EMIT layoutChanged(); });
}

int KRbGroup::contentHeight()
{
    // Two lines of text must fit below a large icon, whatever the user's font is.
    return qMax(rowPx(RowHeight) * RowCount + 2 * px(1), px(42) + 2 * QFontMetrics(QFont()).height());
}

int KRbGroup::titleHeight()
{
    return QFontMetrics(QFont()).height() + px(2);
}

int KRbGroup::priority() const
{
    return m_command ? m_command->property("priority").toInt() : 0;
}

bool KRbGroup::isWanted() const
{
    // A group goes when its entries are hidden, even if its own command is visible. The commands
    // are asked and not the widgets, because a collapsed group hides its widgets.
    if (!m_command || !m_command->isVisible())
        return false;
    return std::any_of(m_cells.begin(), m_cells.end(), [](const Cell &cell) { return cell.command && cell.command->isVisible(); });
}

// Entries become cells in their order, marks included, since arrange and alignFields need the
// breaks. An inline widget makes its cell tall, a corner gets a launcher, and what has no widget
// after that gets the pocket one. A command that gives none at all is dropped.
void KRbGroup::addCells()
{
    for (const KAbstractListCommand::Entry &entry : m_command->entries()) {
        Cell cell;
        cell.mark = entry.mark;
        if (entry.command) {
            KCommand *command = entry.command;
            cell.command = command;
            cell.form = declaredForm(command);
            cell.corner = command->property("size").toString() == QLatin1String("corner");
            if (command->property("inline").toBool())
                cell.widget = command->requestWidget(this, KCommand::InlineWidget);
            cell.tall = cell.widget != nullptr;
            if (cell.corner) {
                auto *launcher = new LauncherButton(this);
                launcher->setDefaultCommand(command);
                cell.widget = launcher;
            }
            if (!cell.widget)
                cell.widget = command->requestWidget(this, KCommand::PocketWidget);
            if (!cell.widget)
                continue;
            // Null for plain controls; these are measured by their hints and look the same in the
            // different forms.
            cell.item = dynamic_cast<KRibbonItem *>(cell.widget);
            if (auto *button = qobject_cast<KToolButton *>(cell.widget))
                button->setEntrance(QStringLiteral("tabButton"));
            // size lives in the closure from one signal to the next. It starts invalid, so the
            // first change goes through; later ones that leave the size alone end at the
            // comparison. A hidden command counts as 0 by 0, so hiding and showing it are changes
            // of size too.
            connect(command, &KCommand::changed, this, [this, command = QPointer<KCommand>(command), widget = cell.widget, size = QSize()]() mutable {
                // The widget has just shown itself again.
                if (m_form == Collapsed)
                    widget->hide();
                // Only what moves the neighbours is worth a new layout.
                const QSize now = command && command->isVisible() ? widget->sizeHint() : QSize(0, 0);
                if (now == size)
                    return;
                size = now;
                // One cell can alter the width of several forms, so the whole cache goes.
                std::fill(std::begin(m_widths), std::end(m_widths), 0);
                Q_EMIT layoutChanged();
            });
        }
        m_cells.append(cell);
    }
    alignFields();
}

void KRbGroup::alignFields()
{
    // Labels one above another share a key in columns. In a group with line breaks that is the
    // place within the row: for A B, break, C D, the pairs are A with C and B with D. Without
    // breaks it is the column of three, so items 0 to 2 share one key and 3 to 5 the next.
    const bool hasRows = std::any_of(m_cells.begin(), m_cells.end(), [](const Cell &cell) { return cell.mark == KAbstractListCommand::NewLine; });
    QMap<int, QVector<QLabel *>> columns;
    int place = 0, first = 0;
    for (const Cell &cell : m_cells) {
        if (cell.mark == KAbstractListCommand::NewLine) {
            place = 0;
        } else if (!cell.widget || cell.tall || cell.form == KItemForm::Large) {
            // A separator, a tall or a large item ends the run. After four items in columns of
            // three, two keys are taken, so first moves on by 4 / 3 + 1 = 2.
            first += place / RowCount + 1;
            place = 0;
        } else if (!cell.corner) {
            if (auto *label = cell.widget->findChild<QLabel *>(FieldLabel, Qt::FindDirectChildrenOnly))
                columns[first + (hasRows ? place : place / RowCount)].append(label);
            ++place;
        }
    }
    for (const QVector<QLabel *> &labels : qAsConst(columns)) {
        int width = 0, field = 0;
        for (const QLabel *label : labels) {
            width = qMax(width, qMax(label->sizeHint().width(), label->minimumWidth()));
            if (const QWidget *buddy = label->buddy())
                field = qMax(field, buddy->sizeHint().expandedTo(buddy->minimumSize()).boundedTo(buddy->maximumSize()).width());
        }
        for (QLabel *label : labels) {
            label->setMinimumWidth(width);
            // A field alone in its column keeps its own width; two or more take the widest, so
            // that their edges line up.
            if (labels.size() > 1 && label->buddy())
                label->buddy()->setFixedWidth(field);
        }
    }
}

KItemForm KRbGroup::itemForm(const Cell &cell, Form form) const
{
    // A tall cell goes from large over medium to small, whatever it declares. For others Full
    // keeps the declared form, Reduced brings large ones down to medium, and further forms make
    // them small.
    if (cell.tall)
        return form == Full ? KItemForm::Large : form == Reduced ? KItemForm::Medium : KItemForm::Small;
    if (form == Full)
        return cell.form;
    if (form == Reduced)
        return cell.form == KItemForm::Large ? KItemForm::Medium : cell.form;
    return KItemForm::Small;
}

QSize KRbGroup::cellSize(const Cell &cell, Form form) const
{
    if (cell.item)
        return cell.item->itemSize(itemForm(cell, form));
    return cell.widget->sizeHint().expandedTo(cell.widget->minimumSize()).boundedTo(cell.widget->maximumSize());
}

// Places the cells from x = 0 and returns the width without the last gap. No widget is moved, so
// widthOf can pass null pointers and just measure. places shares its indexes with m_cells; marks,
// hidden cells and corners keep an empty rectangle there. lines gets the positions of separators.
int KRbGroup::arrange(Form form, QVector<QRect> *places, QVector<int> *lines) const
{
    const int height = contentHeight(), gap = px(2);
    QVector<QRect> rects(m_cells.size());
    int x = 0;
    for (int i = 0; i < m_cells.size();) {
        const Cell &cell = m_cells.at(i);
        const auto shown = [](const Cell &c) { return c.widget && !c.corner && c.command && c.command->isVisible(); };
        if (cell.mark == KAbstractListCommand::Separator) {
            if (lines && x)
                lines->append(x + px(3));
            // A separator before the first item draws nothing and takes no room.
            x += x ? px(8) : 0;
            ++i;
            continue;
        }
        // The form asked for decides: an item that is large in Full is medium in Reduced and then
        // joins a run of smaller ones below.
        if (cell.widget && (cell.tall || itemForm(cell, form) == KItemForm::Large)) {
            if (shown(cell)) {
                const QSize size = cellSize(cell, form);
                rects[i] = QRect(x, 0, size.width(), height);
                x += size.width() + gap;
            }
            ++i;
            continue;
        }

        // A run of smaller items: rows where the description breaks them, else columns of three.
        int end = i, rows = 1;
        bool broken = false;
        // The cell at i has passed the tests for separators and large items, so the run holds at
        // least that one and the outer loop moves on.
        for (; end < m_cells.size(); ++end) {
            const Cell &next = m_cells.at(end);
            if (next.mark == KAbstractListCommand::Separator || (next.widget && (next.tall || itemForm(next, form) == KItemForm::Large)))
                break;
            if (next.mark == KAbstractListCommand::NewLine) {
                broken = true;
                ++rows;
            }
        }
        if (broken) {
            // Each row starts at the same x and the widest one counts. Unscaled, widths of 40 and
            // 60 in one row and 90 in the next give right = 40 + 1 + 60 = 101, and what follows
            // starts at 103.
            int right = x, left = x, row = 0;
            for (int k = i; k < end; ++k) {
                if (m_cells.at(k).mark == KAbstractListCommand::NewLine) {
                    ++row;
                    left = x;
                } else if (shown(m_cells.at(k))) {
                    const QSize size = cellSize(m_cells.at(k), form);
                    rects[k] = QRect(left, rowTop(row, rows), size.width(), rowPx(RowHeight));
                    left += size.width() + px(1);
                    right = qMax(right, left - px(1));
                }
            }
            x = right + gap;
        } else {
            QVector<int> column;
            // Places one column and moves x past it. An empty column has width 0 and leaves x
            // alone, so the last call changes nothing if the items came out at a multiple of
            // three.
            const auto close = [&] {
                int width = 0;
                for (int k : column)
                    width = qMax(width, cellSize(m_cells.at(k), form).width());
                for (int row = 0; row < column.size(); ++row) {
                    const Cell &placed = m_cells.at(column.at(row));
                    // Buttons of a column are equally wide, so that their highlights line up.
                    const int own = placed.item ? width : cellSize(placed, form).width();
                    rects[column.at(row)] = QRect(x, rowTop(row, RowCount), own, rowPx(RowHeight));
                }
                x += width ? width + gap : 0;
                column.clear();
            };
            for (int k = i; k < end; ++k) {
                // Hidden items take no place, so those after them move up: of seven with one
                // hidden, two full columns are left.
                if (shown(m_cells.at(k)))
                    column.append(k);
                if (column.size() == RowCount)
                    close();
            }
            close();
        }
        i = end;
    }
    if (places)
        *places = rects;
    // Without shown items x can be 0, and taking off the gap would give a negative width.
    return qMax(0, x - gap);
}

int KRbGroup::widthOf(Form form) const
{
    int &width = m_widths[form];
    // 0 means not measured yet; a measured width holds at least the padding.
    if (width)
        return width;
    const QString title = m_command ? m_command->getDrawText() : QString();
    if (form == Collapsed) {
        // A button for the moment measures the collapsed form, so the real one needn't be made
        // before the group collapses.
        KToolButton probe;
        probe.setText(title);
        probe.setIcon(m_command->icon().isNull() ? QIcon(QPixmap(1, 1)) : m_command->icon());
        probe.setButtonStyle(KToolButton::ShowArrow);
        width = probe.itemSize(KItemForm::Large).width() + 2 * px(Padding);
    } else {
        const bool corner = std::any_of(m_cells.begin(), m_cells.end(), [](const Cell &cell) { return cell.corner; });
        // The title is centred, so room for the corner button is kept on both sides. Unscaled, a
        // title of 70 needs 70 + 32 = 102; with content of 90 the group is 102 + 12 = 114 wide.
        const int titleWidth = QFontMetrics(font()).horizontalAdvance(title) + (corner ? 2 * px(16) : 0);
        width = qMax(arrange(form, nullptr, nullptr), titleWidth) + 2 * px(Padding);
    }
    return width;
}

KRbGroup::Form KRbGroup::formAfter(Form form) const
{
    // A list with a single button would cost a click and save nothing.
    const int worthwhile = widthOf(form) - px(8);
    for (int next = form + 1; next < FormCount; ++next) {
        if (widthOf(Form(next)) <= worthwhile)
            return Form(next);
    }
    return form;
}

void KRbGroup::setForm(Form form)
{
    m_form = form;
    // Done even for the same form, since items can have been shown or hidden meanwhile.
    applyLayout();
}

QSize KRbGroup::sizeHint() const
{
    return QSize(widthOf(m_form), contentHeight() + titleHeight());
}

void KRbGroup::applyLayout()
{
    m_lines.clear();
    const bool collapsed = m_form == Collapsed;
    // Made at the first collapse and kept. If the command has no icon, the first one found among
    // its cells stands for the group.
    if (collapsed && !m_collapsed) {
        m_collapsed = new KToolButton(this);
        m_collapsed->setText(m_command->getDrawText());
        QIcon icon = m_command->icon();
        for (const Cell &cell : m_cells) {
            if (icon.isNull() && cell.command)
                icon = cell.command->icon();
        }
        m_collapsed->setIcon(icon);
        m_collapsed->setButtonStyle(KToolButton::ShowArrow);
        m_collapsed->setItemForm(KItemForm::Large);
        connect(m_collapsed, &QAbstractButton::clicked, this, &KRbGroup::openCollapsed);
    }
    if (m_collapsed) {
        m_collapsed->setVisible(collapsed);
        m_collapsed->setGeometry(px(Padding), 0, width() - 2 * px(Padding), contentHeight());
    }

    QVector<QRect> places;
    const int content = collapsed ? 0 : arrange(m_form, &places, &m_lines);
    // arrange counts from 0, while a long title can make the group wider than its content. In a
    // width of 114 with content of 90, everything moves right by 12, separators too.
    const int shift = (width() - content) / 2;
    for (int &line : m_lines)
        line += shift;
    for (int i = 0; i < m_cells.size(); ++i) {
        const Cell &cell = m_cells.at(i);
        if (!cell.widget)
            continue;
        const bool visible = !collapsed && cell.command && cell.command->isVisible();
        // isHidden is the widget's own state and holds even while the page isn't on the screen, so
        // setVisible runs only on a real change.
        if (cell.widget->isHidden() == visible)
            cell.widget->setVisible(visible);
        // In a collapsed group this also skips the reading of places, which is empty then.
        if (!visible)
            continue;
        if (cell.corner) {
            // The launcher is a square in the strip of the title, outside of what arrange lays
            // out.
            const int size = titleHeight() - px(2);
            cell.widget->setGeometry(width() - size - px(3), contentHeight() + px(1), size, size);
            continue;
        }
        if (cell.item)
            cell.item->setItemForm(itemForm(cell, m_form));
        QRect place = places.at(i).translated(shift, 0);
        // A control with a height of its own stands in the middle of its row.
        if (!cell.item && cell.widget->maximumHeight() < place.height())
            place = QRect(place.left(), place.top() + (place.height() - cell.widget->maximumHeight()) / 2, place.width(), cell.widget->maximumHeight());
        cell.widget->setGeometry(place);
    }
    update();
}

void KRbGroup::openCollapsed()
{
    // Builds a second group of the same command with widgets of its own, while this one stays
    // collapsed in the ribbon. Full is set before the size, because sizeHint follows m_form, and
    // beforePopup runs before anything is shown. The pop-up is deleted after it hides.
    auto *popup = new GroupPopup(this);
    auto *group = new KRbGroup(m_command, popup);
    group->setForm(Full);
    group->setFixedSize(group->sizeHint() + QSize(0, px(4)));
    popup->setContentWidget(group);
    connect(popup, &KPopupWidget::aboutToHide, popup, &QObject::deleteLater);
    m_command->beforePopup();
    popup->showAt(KPopupWidget::getWidgetGlobalRect(m_collapsed));
}

bool KRbGroup::event(QEvent *event)
{
    if (event->type() == QEvent::FontChange || event->type() == QEvent::StyleChange) {
        // These widths were measured with the old font or style.
        std::fill(std::begin(m_widths), std::end(m_widths), 0);
        Q_EMIT layoutChanged();
    }
    return QWidget::event(event);
}

void KRbGroup::resizeEvent(QResizeEvent *)
{
    applyLayout();
}

void KRbGroup::paintEvent(QPaintEvent *)
{
    const KSkinColors &c = KAppSkin::instance()->colors();
    QPainter painter(this);
    for (const int line : m_lines)
        painter.fillRect(QRect(line, px(6), 1, contentHeight() - px(12)), c.line);
    // The button of a collapsed group carries the title itself.
    if (m_form == Collapsed || !m_command)
        return;
    const QRect title(px(2), contentHeight(), width() - px(4), titleHeight());
    KDrawHelpFunc::drawColorText(
        &painter, title, Qt::AlignCenter | Qt::TextSingleLine, fontMetrics().elidedText(m_command->getDrawText(), Qt::ElideRight, title.width()), c.secondary);
}

KRbPage::KRbPage(KAbstractListCommand *tab, QWidget *parent)
    : QWidget(parent)
{
    setObjectName(tab->commandName());
    for (int i = 0; i < tab->count(); ++i) {
        if (auto *list = qobject_cast<KAbstractListCommand *>(tab->subCommand(i))) {
            auto *group = new KRbGroup(list, this);
            // Posted instead of fitting at once: Qt merges layout requests that wait for the same
            // widget, so a change of many commands costs one fit.
            connect(group, &KRbGroup::layoutChanged, this, [this] { QCoreApplication::postEvent(this, new QEvent(QEvent::LayoutRequest)); });
            m_groups.append(group);
        }
    }
}

QSize KRbPage::sizeHint() const
{
    return QSize(px(600), KRbGroup::contentHeight() + KRbGroup::titleHeight() + px(8));
}

QSize KRbPage::minimumSizeHint() const
{
    // Far less than the hint, as groups can shrink and the rest can be scrolled; the window may
    // get narrow.
    return QSize(px(100), sizeHint().height());
}

bool KRbPage::event(QEvent *event)
{
    if (event->type() == QEvent::LayoutRequest)
        fit();
    return QWidget::event(event);
}

void KRbPage::resizeEvent(QResizeEvent *)
{
    fit();
}

void KRbPage::fit()
{
    // Showing and placing groups below can send events back to the page, which must not start a
    // second fit inside the first.
    if (m_fitting)
        return;
    m_fitting = true;
    QVector<KRbGroup::Form> forms(m_groups.size(), KRbGroup::Full);
    const int gap = px(1);
    int total = px(2);
    for (int i = 0; i < m_groups.size(); ++i) {
        if (m_groups.at(i)->isWanted())
            total += m_groups.at(i)->widthOf(KRbGroup::Full) + gap;
    }
    struct Step {
        int group;
        KRbGroup::Form from, to;
    };
    QVector<Step> steps;
    // Takes one step at a time from the group with the highest priority that can still shrink;
    // among equals the rightmost goes first. With priorities 0, 2, 2 the third group shrinks as
    // far as it can, then the second, then the first. Each step moves to a later form, so the loop
    // ends.
    while (total > width()) {
        int chosen = -1;
        for (int i = 0; i < m_groups.size(); ++i) {
            if (m_groups.at(i)->isWanted() && m_groups.at(i)->formAfter(forms.at(i)) != forms.at(i)
                && (chosen < 0 || m_groups.at(i)->priority() >= m_groups.at(chosen)->priority()))
                chosen = i;
        }
        // No group can get narrower; what is still too wide becomes m_overflow and is reached by
        // the wheel.
        if (chosen < 0)
            break;
        const KRbGroup::Form next = m_groups.at(chosen)->formAfter(forms.at(chosen));
        total += m_groups.at(chosen)->widthOf(next) - m_groups.at(chosen)->widthOf(forms.at(chosen));
        steps.append({ chosen, forms.at(chosen), next });
        forms[chosen] = next;
    }
    // A large step of a gallery may leave room for names that went before it.
    for (int i = steps.size() - 1; i >= 0; --i) {
        // Say 1000 has to fit into 900, and steps of three groups saved 30, 30 and 200, down to
        // 740. Taking back the last would give 940, too much, but both others fit and bring the
        // total to 800.
        const Step &step = steps.at(i);
        const int more = m_groups.at(step.group)->widthOf(step.from) - m_groups.at(step.group)->widthOf(step.to);
        // The steps of one group can only be undone from the latest backwards. If the later one
        // stays, its form differs from step.to here and the earlier one stays too.
        if (forms.at(step.group) == step.to && total + more <= width()) {
            total += more;
            forms[step.group] = step.from;
        }
    }
    m_overflow = qMax(0, total - width());
    // A page that has become wider may be scrolled too far; this brings it back, to 0 if nothing
    // overflows.
    m_offset = qBound(0, m_offset, m_overflow);
    m_lines.clear();
    int x = px(2) - m_offset;
    for (int i = 0; i < m_groups.size(); ++i) {
        KRbGroup *group = m_groups.at(i);
        const bool wanted = group->isWanted();
        if (group->isHidden() == wanted)
            group->setVisible(wanted);
        if (!wanted)
            continue;
        const int groupWidth = group->widthOf(forms.at(i));
        // The geometry comes before the form, since setForm centres the content within the current
        // width.
        group->setGeometry(x, px(5), groupWidth, KRbGroup::contentHeight() + KRbGroup::titleHeight());
        group->setForm(forms.at(i));
        x += groupWidth + gap;
        // The separator stands in the gap right after the group.
        m_lines.append(x - gap);
    }
    m_fitting = false;
    update();
}

void KRbPage::wheelEvent(QWheelEvent *event)
{
    if (!m_overflow)
        return;
    // A usual notch of the wheel is 120 and moves the page by 60. One notch down from 100 gives
    // 160, which an overflow of 150 holds at 150.
    m_offset = qBound(0, m_offset - event->angleDelta().y() / 2, m_overflow);
    fit();
}

void KRbPage::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    for (const int line : m_lines)
        painter.fillRect(QRect(line, px(8), 1, height() - px(16)), KAppSkin::instance()->colors().line);
}
