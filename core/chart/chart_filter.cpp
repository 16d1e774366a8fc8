/*
 * Hides series by moving them out of their group into an extension of that group, and brings them
 * back by number. eachHidden is the walk over the extensions on which searching, listing and
 * showing rest; hide and show move one series and rename its element. withAllSeries wraps a change
 * in both: it shows all hidden series, runs the change and hides them again.
 */
#include "core/chart/chart_filter.h"

#include "core/chart/chart_edit.h"
#include "core/chart/extensions.h"

#include <algorithm>

namespace chart {

/// Calls visit for each hidden series with the element that holds it, until one answers true.
static bool eachHidden(const Node &root, const std::function<bool(Node &group, Node &holder, Node &series)> &visit)
{
    for (Node *group : groupsOf(root)) {
        const Node *extensions = group->find("c:extLst");
        for (const Node *extension : extensions ? extensions->all("c:ext") : std::vector<Node *>()) {
            for (const auto &holder : extension->children()) {
                for (Node *series : holder->name().startsWith("c15:filtered") ? holder->all("c15:ser") : std::vector<Node *>()) {
                    // A visitor that changes the tree must answer true, since the loops still
                    // stand on lists that its change may have emptied or freed.
                    if (visit(*group, *holder, *series))
                        return true;
                }
            }
        }
    }
    return false;
}

static void sortByOrder(std::vector<Node *> &series)
{
    std::stable_sort(series.begin(), series.end(), [](const Node *a, const Node *b) { return a->number("c:order") < b->number("c:order"); });
}

std::vector<Node *> allSeriesOf(const Node &root)
{
    std::vector<Node *> series = seriesOf(root);
    // The comma makes the visitor answer false, so the walk goes on to the end. Hidden series are
    // appended after those shown, and the stable sort keeps that sequence where orders are equal.
    eachHidden(root, [&](Node &, Node &, Node &hidden) { return series.push_back(&hidden), false; });
    sortByOrder(series);
    return series;
}

Node *findHiddenSeries(const Node &root, int index, Node **group)
{
    Node *found = nullptr;
    eachHidden(root, [&](Node &home, Node &, Node &series) {
        if (int(series.number("c:idx")) != index)
            return false;
        found = &series;
        if (group)
            *group = &home;
        return true;
    });
    return found;
}

bool isSeriesShown(const Node &root, int index)
{
    return !findHiddenSeries(root, index);
}

static void show(Node &group, Node &holder, Node &series)
{
    std::unique_ptr<Node> taken = holder.take(&series);
    taken->rename("c:ser");
    group.put(std::move(taken));
    // It comes back where it stood.
    std::vector<Node *> all = group.all("c:ser");
    sortByOrder(all);
    for (const Node *each : all)
        group.put(group.take(each));
    if (!holder.children().empty())
        return;
    Node *extensions = group.find("c:extLst");
    for (const Node *extension : extensions->all("c:ext")) {
        // The extension goes only when the emptied holder is all it has; other content keeps it
        // alive.
        if (extension->children().size() == 1 && extension->children().front().get() == &holder) {
            extensions->remove(extension);
            break;
        }
    }
    if (extensions->children().empty())
        group.remove("c:extLst");
}

static void hide(Node &group, Node &series)
{
    // "c:bar3DChart" keeps its own under "c15:filteredBarSeries".
    QByteArray kind = group.name().mid(2).replace("3DChart", "").replace("Chart", "");
    kind = kind == "doughnut" || kind == "ofPie" ? QByteArray("pie") : kind == "stock" ? QByteArray("line") : kind;
    kind = kind.left(1).toUpper() + kind.mid(1);
    Node *holder = extensionOf(group, kDataExtension, true)->make(("c15:filtered" + kind + "Series").constData());
    std::unique_ptr<Node> taken = group.take(&series);
    taken->rename("c15:ser");
    holder->put(std::move(taken));
}

bool setSeriesFiltered(Node &root, int index, bool filtered)
{
    if (!filtered) {
        const bool shown = eachHidden(root, [&](Node &group, Node &holder, Node &series) {
            if (int(series.number("c:idx")) != index)
                return false;
            show(group, holder, series);
            return true;
        });
        return shown || findSeries(root, index);
    }
    Node *series = findSeries(root, index);
    // A number that a hidden series already has isn't hidden a second time, as the two couldn't be
    // told apart later.
    if (series && isSeriesShown(root, index))
        hide(*groupOf(root, series), *series);
    return series;
}

bool withAllSeries(Node &root, const std::function<void()> &change)
{
    // The numbers are gathered first because showing a series changes the extensions being walked.
    // They also outlast the change, which may remove series; hiding a number that is gone does
    // nothing.
    std::vector<int> hidden;
    eachHidden(root, [&](Node &, Node &, Node &series) { return hidden.push_back(int(series.number("c:idx"))), false; });
    for (const int index : hidden)
        setSeriesFiltered(root, index, false);
    if (hidden.empty())
        return false;
    change();
    for (const int index : hidden)
        setSeriesFiltered(root, index, true);
    return true;
}

}
