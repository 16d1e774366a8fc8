/*
 * Picks the theme colours that series and points get by themselves, as markup, and replaces those
 * that a new theme would hide. paletteColor() hands palettes up to 4 to SeenColors::colorful(),
 * which asks the innermost living SeenColors of the thread, or an unfiltered list if there is
 * none; higher palettes are shades of one colour, computed on the spot. Distinct does the
 * filtering: it drops what is close to the ground or to a colour taken earlier. keepSeriesSeen()
 * runs the same accent filter for the old and the new theme and rewrites what got lost in between.
 */
#include "core/chart/palette.h"

#include "core/chart/chart_edit.h"
#include "core/chart/chart_layer.h"
#include "core/drawing/shape.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>

using namespace drawing;

namespace chart {

namespace {

/// Per cent of the lightness: how much of it stays, and how much comes on top.
struct Shade {
    int mod, off;
};
/// Behind the first six colours they come again.
constexpr Shade kShades[] = { { 100, 0 }, { 60, 0 }, { 80, 20 }, { 80, 0 }, { 60, 40 }, { 50, 0 } };

struct Accent {
    QByteArray name;
    Color::SchemeColor color;
};
const std::vector<Accent> kAccents { { "accent1", Color::Accent1 }, { "accent2", Color::Accent2 }, { "accent3", Color::Accent3 },
    { "accent4", Color::Accent4 }, { "accent5", Color::Accent5 }, { "accent6", Color::Accent6 } };

// Changes that do nothing are left out: { 100, 0 } gives the bare colour, { 60, 40 } gives lumMod
// 60000 and lumOff 40000, as the markup counts in thousandths of a per cent.
QByteArray markupOf(const QByteArray &name, const Shade &shade)
{
    QByteArray changes;
    if (shade.mod != 100)
        changes += "<a:lumMod val=\"" + QByteArray::number(shade.mod * 1000) + "\"/>";
    if (shade.off)
        changes += "<a:lumOff val=\"" + QByteArray::number(shade.off * 1000) + "\"/>";
    return "<a:schemeClr val=\"" + name + "\">" + changes + "</a:schemeClr>";
}

/// Lightness, red against green, yellow against blue: equal steps look equal.
std::array<double, 3> seenParts(const QColor &color)
{
    // CIE L*a*b* from sRGB: the gamma is undone first, since the sums below need linear light.
    // Each is scaled by its value for white, so white gives about 100, 0, 0.
    const auto light = [](double part) { return part <= 0.04045 ? part / 12.92 : std::pow((part + 0.055) / 1.055, 2.4); };
    const auto root = [](double part) { return part > 0.008856 ? std::cbrt(part) : 7.787 * part + 16.0 / 116; };
    const double red = light(color.redF()), green = light(color.greenF()), blue = light(color.blueF());
    const double x = root((0.4124 * red + 0.3576 * green + 0.1805 * blue) / 0.95047), y = root(0.2126 * red + 0.7152 * green + 0.0722 * blue),
                 z = root((0.0193 * red + 0.1192 * green + 0.9505 * blue) / 1.08883);
    return { 116 * y - 16, 500 * (x - y), 200 * (y - z) };
}

bool isNear(const QColor &a, const QColor &b, int limit)
{
    return std::max({ std::abs(a.red() - b.red()), std::abs(a.green() - b.green()), std::abs(a.blue() - b.blue()) }) < limit;
}

bool isSeen(const QColor &color, const QColor &ground)
{
    constexpr int LikeGround = 40;
    return !isNear(color, ground, LikeGround);
}

/// Leaves out what can't be seen, or told from what was taken before.
class Distinct {
public:
    explicit Distinct(const QColor &ground)
        : m_ground(ground)
    {
    }
    bool take(const QColor &color)
    {
        if (!isSeen(color, m_ground) || std::any_of(m_taken.begin(), m_taken.end(), [&](const QColor &other) { return areAlike(color, other); }))
            return false;
        m_taken.push_back(color);
        return true;
    }

private:
    const QColor m_ground;
    std::vector<QColor> m_taken;
};

std::vector<Accent> seenAccents(const SchemeColorInterpreter &scheme, const QColor &ground)
{
    Distinct distinct(ground);
    std::vector<Accent> seen;
    const auto take = [&](const Accent &accent) {
        if (distinct.take(scheme.toRgb(Color(accent.color))))
            seen.push_back(accent);
    };
    std::for_each(kAccents.begin(), kAccents.end(), take);
    // Link colours fill in for dropped accents, up to six in all. With five accents left, folHlink
    // is tried only if hlink was refused.
    for (const Accent &spare : { Accent { "hlink", Color::Hyperlink }, Accent { "folHlink", Color::FollowedHyperlink } }) {
        if (seen.size() < kAccents.size())
            take(spare);
    }
    // Never empty: keepSeriesSeen() divides by the number of these names.
    return seen.empty() ? kAccents : seen;
}

QByteArrayList namesOf(const std::vector<Accent> &accents)
{
    QByteArrayList names;
    for (const Accent &accent : accents)
        names.append(accent.name);
    return names;
}

}

// Distance in seenParts(): greys of lightness 50 and 60 are 10 apart and count as alike, black and
// white are 100 apart.
bool areAlike(const QColor &a, const QColor &b)
{
    constexpr double Apart = 12;
    const std::array<double, 3> one = seenParts(a), other = seenParts(b);
    return std::hypot(one[0] - other[0], one[1] - other[1], one[2] - other[2]) < Apart;
}

/// Colours for a theme, worked out when somebody asks.
class SeenColors::Palettes {
public:
    explicit Palettes(IThemeAgent *theme = nullptr, const Fill &ground = {})
        : m_theme(theme && theme->colorScheme() ? theme : nullptr)
        , m_ground(ground)
    {
    }
    using Order = std::array<size_t, 6>; ///< of the accents, from 1
    // Worked out once for each order and then kept, so later changes of the theme don't show in
    // this object. The reference stays valid when other orders are added, as a std::map doesn't
    // move its entries.
    const QByteArrayList &inOrder(const Order &order)
    {
        QByteArrayList &all = m_known[order];
        if (!all.isEmpty())
            return all;
        const SchemeColorInterpreter scheme = m_theme ? m_theme->colorInterpreter() : SchemeColorInterpreter();
        const QColor ground = scheme.toRgb(m_ground.type() == FillSolid ? m_ground.color() : Color(Color::Background1));
        const std::vector<Accent> accents = m_theme ? seenAccents(scheme, ground) : kAccents;
        Distinct distinct(ground);
        for (const Shade &shade : kShades) {
            for (const size_t place : order) {
                // With four accents left, { 6, 5, 4, 3, 2, 1 } becomes 4, 3, 2, 1.
                if (place > accents.size())
                    continue;
                Color color(accents[place - 1].color);
                color.addTransform(Color::LumMod, shade.mod / 100.0);
                color.addTransform(Color::LumOff, shade.off / 100.0);
                // Without a theme nothing is dropped and all 36 come. With one, unshaded accents
                // stay even if take() refuses them, as it does when seenAccents() had to fall back
                // on the full list; so the result is never empty.
                const bool isUnlikeOthers = !m_theme || distinct.take(scheme.toRgb(color)), isAccent = &shade == std::begin(kShades);
                if (isUnlikeOthers || isAccent)
                    all.append(markupOf(accents[place - 1].name, shade));
            }
        }
        return all;
    }

private:
    IThemeAgent *const m_theme;
    const Fill m_ground;
    std::map<Order, QByteArrayList> m_known;
};

thread_local SeenColors *SeenColors::s_innermost = nullptr;

// Scopes nest: each remembers the one it covers and the destructor puts that back, so they must
// end in reverse order and on the thread that began them.
SeenColors::SeenColors(IThemeAgent *theme, const Fill &ground)
    : m_palettes(std::make_unique<Palettes>(theme, ground))
    , m_outer(std::exchange(s_innermost, this))
{
}

SeenColors::~SeenColors()
{
    s_innermost = m_outer;
}

// Expects a palette of at most 4 and an index from 0, which paletteColor() sees to. Of 36 colours,
// index 36 is the first again.
QByteArray SeenColors::colorful(int palette, int index)
{
    static constexpr Palettes::Order orders[] = { { 1, 2, 3, 4, 5, 6 }, { 1, 3, 5, 2, 4, 6 }, { 2, 4, 6, 1, 3, 5 }, { 6, 5, 4, 3, 2, 1 } };
    static thread_local Palettes usual;
    const QByteArrayList &colors = (s_innermost ? *s_innermost->m_palettes : usual).inOrder(orders[std::max(1, palette) - 1]);
    return colors[index % colors.size()];
}

static void visitColors(Node &node, const std::function<void(Node &)> &visit)
{
    if (node.is("a:schemeClr") || node.is("a:srgbClr"))
        visit(node);
    for (const auto &child : node.children())
        visitColors(*child, visit);
}

static bool areAlike(const SchemeColorInterpreter &first, const SchemeColorInterpreter &second)
{
    for (int color = 0; color < Color::SchemeColorCount; ++color) {
        if (first.toRgb(Color(Color::SchemeColor(color))) != second.toRgb(Color(Color::SchemeColor(color))))
            return false;
    }
    return true;
}

void keepSeriesSeen(KCTChartLayer *chart, const SchemeColorInterpreter &pageBefore, const QColor &pageGroundBefore, const QColor &pageGroundNow)
{
    IThemeAgent *theme = chart->theme();
    if (!theme || !theme->colorScheme())
        return;
    // A chart with a theme of its own still has it after the page's theme changed; then only the
    // ground can differ.
    const SchemeColorInterpreter colors = theme->colorInterpreter(), before = theme == chart->pageTheme() ? pageBefore : colors;
    if (pageGroundBefore == pageGroundNow && areAlike(before, colors))
        return; // all looks as it did, and the chart needs no layout to tell
    const Fill own = chart->fillOf({ Part::ChartArea });
    const auto groundIn = [&own](const SchemeColorInterpreter &scheme, const QColor &page) {
        return page.isValid() && own.type() != FillSolid ? page : scheme.toRgb(own.type() == FillSolid ? own.color() : Color(Color::Background1));
    };
    const QColor groundBefore = groundIn(before, pageGroundBefore), ground = groundIn(colors, pageGroundNow);
    const QByteArrayList now = namesOf(seenAccents(colors, ground));
    QByteArrayList used, lost;
    for (Node *series : seriesOf(chart->shown())) {
        visitColors(*series, [&used](const Node &color) { used.append(color.attribute("val").toLatin1()); });
    }
    // Only accents that could be told before and can't now are lost; what was hidden already is
    // left as it is.
    for (const QByteArray &name : namesOf(seenAccents(before, groundBefore))) {
        if (used.contains(name) && !now.contains(name))
            lost.append(name);
    }
    for (const auto &[name, color] : { std::pair("tx2", Color::Text2), std::pair("bg2", Color::Background2) }) {
        if (used.contains(name) && isSeen(before.toRgb(Color(color)), groundBefore) && !isSeen(colors.toRgb(Color(color)), ground))
            lost.append(name);
    }
    constexpr int NearGround = 60; // dark blue on navy
    for (const QByteArray &value : used) {
        // The list holds theme names and hex values alike; a name such as #accent1 is no valid
        // colour and drops out here.
        const QColor fixed(QLatin1Char('#') + QString::fromLatin1(value));
        if (fixed.isValid() && !lost.contains(value) && isSeen(fixed, groundBefore) && isNear(fixed, ground, NearGround))
            lost.append(value);
    }
    if (lost.isEmpty())
        return;
    QByteArrayList free;
    std::copy_if(now.begin(), now.end(), std::back_inserter(free), [&used](const QByteArray &name) { return !used.contains(name); });
    // Accents that no series has yet are preferred, lest a replaced series look like another one;
    // if all are in use, they serve again.
    free = free.isEmpty() ? now : free;
    chart->edit([&](Node &root) {
        for (Node *series : seriesOf(root)) {
            visitColors(*series, [&](Node &color) {
                // The place in the list picks the substitute, so colours that were equal stay
                // equal. With three lost and two free, the third takes the first again.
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
    index = std::max(0, index); // files may number their series by anything
    if (palette <= 4)
        return SeenColors::colorful(palette, index);
    // One colour from dark to light, or from light to dark; the last one is grey.
    const int number = palette - 5;
    // Palettes 5 to 10 run from dark to light through the six accents, 11 to 16 from light to
    // dark, 17 is grey: 8 is accent4, 12 is accent2 from light to dark.
    const bool isGrey = number == 12, toDark = !isGrey && number >= 6;
    double share = count > 1 ? double(index % count) / (count - 1) : 0.4;
    share = toDark ? 1 - share : share;
    const QByteArray name = isGrey ? QByteArray("tx1") : "accent" + QByteArray::number(number % 6 + 1);
    if (isGrey)
        return markupOf(name, { int(85 - share * 60), int(15 + share * 60) });
    // At 0.4 stands the accent itself. Of five elements from dark to light, the first has share 0
    // and gets { 50, 0 }, the second 0.25 and { 81, 0 }, the last 1 and { 46, 54 }.
    return markupOf(name, share < 0.4 ? Shade { int(50 + share * 125), 0 } : Shade { int(100 - (share - 0.4) * 90), int((share - 0.4) * 90) });
}

}
