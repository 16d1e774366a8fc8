/*
 * Moves the keyboard focus in the order in which widgets are seen, not the order in which they
 * were created. The two take functions call each other to list a window's widgets, by layout where
 * there is one and by coordinates otherwise. The list holds labels, containers and hidden widgets
 * too; takesTab sorts out what can have the focus, while switchBefore uses the full list.
 */
#include "core/app/dialog/key_order.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QGridLayout>
#include <QPushButton>
#include <QRadioButton>
#include <QTabBar>

#include <algorithm>
#include <vector>

using Widgets = std::vector<QWidget *>;

static void take(QWidget *widget, Widgets &order);

/// Layouts know it from right to left, too, and of pages that nobody has seen yet.
static void take(QLayout *layout, Widgets &order)
{
    // Sorted by row, then column. Outside grids the row is 0 and the index serves as column,
    // negated for backward boxes: three items get 0, -1 and -2, so the last comes first.
    std::vector<std::pair<std::pair<int, int>, QLayoutItem *>> items;
    const auto *grid = qobject_cast<QGridLayout *>(layout);
    const auto *box = qobject_cast<QBoxLayout *>(layout);
    const bool isBackwards = box && (box->direction() == QBoxLayout::RightToLeft || box->direction() == QBoxLayout::BottomToTop);
    for (int i = 0; i < layout->count(); ++i) {
        int row = 0, column = isBackwards ? -i : i, rows = 0, columns = 0;
        if (grid)
            grid->getItemPosition(i, &row, &column, &rows, &columns);
        items.push_back({ { row, column }, layout->itemAt(i) });
    }
    std::stable_sort(items.begin(), items.end(), [](const auto &a, const auto &b) { return a.first < b.first; });
    for (const auto &[place, item] : items) {
        // Spacers are neither widget nor layout and drop out.
        if (item->widget())
            take(item->widget(), order);
        else if (item->layout())
            take(item->layout(), order);
    }
}

static void take(QWidget *widget, Widgets &order)
{
    // A parent stands before its children.
    order.push_back(widget);
    if (widget->layout())
        take(widget->layout(), order);
    Widgets others;
    for (QWidget *child : widget->findChildren<QWidget *>(QString(), Qt::FindDirectChildrenOnly)) {
        // Leaves out windows of their own and children that the layout has delivered already,
        // which would otherwise be listed twice.
        if (!child->isWindow() && (!widget->layout() || std::find(order.begin(), order.end(), child) == order.end()))
            others.push_back(child);
    }
    // Flips x, so that in a right-to-left widget the rightmost child of a row comes first.
    const int way = widget->isRightToLeft() ? -1 : 1;
    std::stable_sort(others.begin(), others.end(), [way](const QWidget *a, const QWidget *b) {
        return std::pair(a->y(), way * a->x()) < std::pair(b->y(), way * b->x());
    });
    for (QWidget *child : others)
        take(child, order);
}

static bool takesTab(const QWidget *widget, const QWidget *window)
{
    // A widget with a focus proxy is passed over, as it would hand the focus on. isVisibleTo also
    // works before the window is shown.
    return (widget->focusPolicy() & Qt::TabFocus) && !widget->focusProxy() && widget->isEnabled() && widget->isVisibleTo(window);
}

void beginAsSeen(QWidget *window)
{
    Widgets order;
    take(window, order);
    // Tab bars are no place to begin, though passKeysAsSeen still reaches them.
    order.erase(std::remove_if(order.begin(), order.end(), [window](const QWidget *widget) { return !takesTab(widget, window) || qobject_cast<const QTabBar *>(widget); }),
        order.end());
    // Questions begin with the button for Return. The toolkit finds it only where it orders buttons in its own way.
    const bool isQuestion = std::all_of(order.begin(), order.end(),
        [](const QWidget *widget) { return qobject_cast<const QPushButton *>(widget) || qobject_cast<const QCheckBox *>(widget); });
    const auto first = !isQuestion ? order.begin() : std::find_if(order.begin(), order.end(), [](const QWidget *widget) {
        const auto *button = qobject_cast<const QPushButton *>(widget);
        return button && button->isDefault();
    });
    // A focus that was set earlier stays. A question without a default button gets none here.
    if (first != order.end() && !window->focusWidget())
        (*first)->setFocus();
}

bool passKeysAsSeen(QWidget *window, bool next)
{
    Widgets order;
    take(window, order);
    if (!next)
        std::reverse(order.begin(), order.end());
    const auto now = std::find(order.begin(), order.end(), window->focusWidget());
    // Puts the present widget last and its successor first: with the focus on B, A B C D becomes C
    // D A B, so the search wraps round. If the focus is on nothing listed, it starts at the
    // beginning.
    if (now != order.end())
        std::rotate(order.begin(), now + 1, order.end());
    for (QWidget *widget : order) {
        if (!takesTab(widget, window))
            continue;
        widget->setFocus(next ? Qt::TabFocusReason : Qt::BacktabFocusReason);
        return true;
    }
    return false;
}

QAbstractButton *switchBefore(QWidget *field)
{
    Widgets order;
    take(field->window(), order);
    const auto now = std::find(order.begin(), order.end(), field);
    // The direct neighbour counts, even one that can't take the focus: a label between switch and
    // field gives null.
    QWidget *before = now == order.begin() || now == order.end() ? nullptr : *(now - 1);
    return qobject_cast<QRadioButton *>(before) || qobject_cast<QCheckBox *>(before) ? static_cast<QAbstractButton *>(before) : nullptr;
}
