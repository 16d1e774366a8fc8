#include "core/chart/palette.h"

#include "core/chart/chart_edit.h"
#include "core/chart/chart_layer.h"
#include "core/drawing/shape.h"

#include <algorithm>

using namespace drawing;

namespace chart {

static const QByteArrayList kAccents { "accent1", "accent2", "accent3", "accent4", "accent5", "accent6" };
static thread_local QByteArrayList s_seen = kAccents;

static bool isAlike(const QColor &a, const QColor &b, int limit)
{
    return std::max({ std::abs(a.red() - b.red()), std::abs(a.green() - b.green()), std::abs(a.blue() - b.blue()) }) < limit;
}

static bool isSeen(const QColor &color, const QColor &ground)
{
    constexpr int LikeGround = 40;
    return !isAlike(color, ground, LikeGround);
}

static QByteArrayList seenColors(const SchemeColorInterpreter &scheme, const QColor &ground)
{
    std::vector<QColor> taken;
    QByteArrayList seen;
    const auto take = [&](const QByteArray &name, Color::SchemeColor color) {
        constexpr int LikeOther = 20;
        const QColor shown = scheme.toRgb(Color(color));
        if (!isSeen(shown, ground) || std::any_of(taken.begin(), taken.end(), [&](const QColor &other) { return isAlike(shown, other, LikeOther); }))
            return;
        taken.push_back(shown);
        seen.append(name);
    };
    for (int i = 0; i < kAccents.size(); ++i)
        take(kAccents[i], Color::SchemeColor(Color::Accent1 + i));
    if (seen.size() < kAccents.size()) {
        take("hlink", Color::Hyperlink);
        take("folHlink", Color::FollowedHyperlink);
    }
    return seen.isEmpty() ? kAccents : seen.mid(0, kAccents.size());
}

SeenColors::SeenColors(IThemeAgent *theme, const Fill &ground)
    : m_before(s_seen)
{
    if (theme && theme->colorScheme())
        s_seen = seenColors(theme->colorInterpreter(), theme->colorInterpreter().toRgb(ground.type() == FillSolid ? ground.color() : Color(Color::Background1)));
}

SeenColors::~SeenColors()
{
    s_seen = m_before;
}

static void visitColors(Node &node, const std::function<void(Node &)> &visit)
{
    if (node.is("a:schemeClr") || node.is("a:srgbClr"))
        visit(node);
    for (const auto &child : node.children())
        visitColors(*child, visit);
}

void keepSeriesSeen(KCTChartLayer *chart, const SchemeColorInterpreter &pageBefore, const QColor &pageGroundBefore, const QColor &pageGroundNow)
{
    IThemeAgent *theme = chart->theme();
    if (!theme || !theme->colorScheme())
        return;
    const SchemeColorInterpreter colors = theme->colorInterpreter(), before = theme == chart->frame()->themeAgent() ? pageBefore : colors;
    const Fill own = chart->fillOf({ Part::ChartArea });
    const auto groundIn = [&own](const SchemeColorInterpreter &scheme, const QColor &page) {
        return page.isValid() && own.type() != FillSolid ? page : scheme.toRgb(own.type() == FillSolid ? own.color() : Color(Color::Background1));
    };
    const QColor groundBefore = groundIn(before, pageGroundBefore), ground = groundIn(colors, pageGroundNow);
    const QByteArrayList now = seenColors(colors, ground);
    QByteArrayList used, lost;
    for (Node *series : seriesOf(chart->shown())) {
        visitColors(*series, [&used](const Node &color) { used.append(color.attribute("val").toLatin1()); });
    }
    for (const QByteArray &name : seenColors(before, groundBefore)) {
        if (used.contains(name) && !now.contains(name))
            lost.append(name);
    }
    for (const auto &[name, color] : { std::pair("tx2", Color::Text2), std::pair("bg2", Color::Background2) }) {
        if (used.contains(name) && isSeen(before.toRgb(Color(color)), groundBefore) && !isSeen(colors.toRgb(Color(color)), ground))
            lost.append(name);
    }
    constexpr int NearGround = 60; // dark blue on navy
    for (const QByteArray &value : used) {
        const QColor fixed(QLatin1Char('#') + QString::fromLatin1(value));
        if (fixed.isValid() && !lost.contains(value) && isSeen(fixed, groundBefore) && isAlike(fixed, ground, NearGround))
            lost.append(value);
    }
    if (lost.isEmpty())
        return;
    QByteArrayList free;
    std::copy_if(now.begin(), now.end(), std::back_inserter(free), [&used](const QByteArray &name) { return !used.contains(name); });
    free = free.isEmpty() ? now : free;
    chart->edit([&](Node &root) {
        for (Node *series : seriesOf(root)) {
            visitColors(*series, [&](Node &color) {
                const int place = lost.indexOf(color.attribute("val").toLatin1());
                if (place < 0)
                    return;
                color.rename("a:schemeClr");
                color.setAttribute("val", QString::fromLatin1(free[place % free.size()]));
            });
        }
        return S_OK;
    });
}

QByteArray paletteColor(int palette, int index, int count)
{
    const auto scheme = [](const QByteArray &name, const QByteArray &change) { return "<a:schemeClr val=\"" + name + "\">" + change + "</a:schemeClr>"; };
    const auto changed = [](int mod, int off) {
        QByteArray text;
        if (mod != 100)
            text += "<a:lumMod val=\"" + QByteArray::number(mod * 1000) + "\"/>";
        if (off)
            text += "<a:lumOff val=\"" + QByteArray::number(off * 1000) + "\"/>";
        return text;
    };
    if (palette <= 4) {
        static constexpr int order[4][6] = { { 1, 2, 3, 4, 5, 6 }, { 1, 3, 5, 2, 4, 6 }, { 2, 4, 6, 1, 3, 5 }, { 6, 5, 4, 3, 2, 1 } };
        static constexpr int rounds[][2] = { { 100, 0 }, { 60, 0 }, { 80, 20 }, { 80, 0 }, { 60, 40 }, { 50, 0 } };
        QByteArrayList names;
        for (const int place : order[std::max(1, palette) - 1])
            names += s_seen.mid(place - 1, 1);
        const int round = index / names.size() % 6;
        return scheme(names[index % names.size()], changed(rounds[round][0], rounds[round][1]));
    }
    // One colour from dark to light, or from light to dark; the last one is grey.
    const int number = palette - 5;
    const bool isGrey = number == 12, toDark = !isGrey && number >= 6;
    double share = count > 1 ? double(index % count) / (count - 1) : 0.4;
    share = toDark ? 1 - share : share;
    const QByteArray name = isGrey ? QByteArray("tx1") : "accent" + QByteArray::number(number % 6 + 1);
    if (isGrey)
        return scheme(name, changed(int(85 - share * 60), int(15 + share * 60)));
    return share < 0.4 ? scheme(name, changed(int(50 + share * 125), 0)) : scheme(name, changed(int(100 - (share - 0.4) * 90), int((share - 0.4) * 90)));
}

}
