// Styles and colours of charts, shown with the chart that is selected.
#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/gallery/gallery_command.h"
#include "core/app/style/draw_help.h"
#include "core/app/style/skin.h"
#include "core/app/window/main_window.h"
#include "core/chart/chart_cells.h"
#include "core/chart/chart_layer.h"
#include "core/chart/chart_switches.h"
#include "core/chart/chart_view.h"
#include "core/chart/palette.h"
#include "core/drawing/theme_agent.h"
#include "core/layer/context.h"
#include "core/markup/dml.h"
#include "core/runtime/texts.h"
#include "vyn/commands/charts/charts.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/ui/dialogs/charts/chart_sample.h"

#include <QPainter>

using namespace chart;

namespace {

/// A look that the selected chart could have, shown with that chart.
struct LookKind {
    // Also decides the words of the items: "Style" for Small, "Layout" for the other.
    ChartSample sample;
    int width, height;
    // Numbers start at 1, while places in the gallery start at 0.
    void (*apply)(Node &root, int number);
    int (*count)(const Node &root);
    NamedText name;
};

/// The selected chart as samples show it: a long one would make each of them wait. Made when somebody looks.
class ShownChart {
public:
    // The next call of root() copies the chart anew. Pictures are kept by the items, which have to
    // forget theirs as well.
    void forget() { m_root.reset(); }
    const Node *root(int points)
    {
        // With a copy at hand the chart isn't asked for at all, so `points` matters only for the
        // first call after forget(). The items of one model share a kind, and so pass the same
        // number. Without a chart nothing is kept, and the result is null.
        if (const Node *chart = m_root ? nullptr : charts::shown()) {
            m_root = chart->clone();
            thinOut(*m_root, points);
        }
        return m_root.get();
    }

private:
    std::unique_ptr<Node> m_root;
};

// Draws its picture when it is first painted and keeps it until forget(), so looks that nobody
// scrolls to cost nothing. The kind is held by reference and must outlive the item.
class LookItem : public KGalleryModelAbstractItem {
public:
    LookItem(KGalleryAbstractModel *model, ShownChart *chart, const LookKind &kind, int number)
        : KGalleryModelAbstractItem(model)
        , m_chart(chart)
        , m_kind(kind)
        , m_number(number)
    {
        setText(QCoreApplication::translate("Charts", kind.sample == ChartSample::Small ? "Style %1" : "Layout %1").arg(number));
        setHSpace(px(3));
        setVSpace(px(3));
    }
    QSize sizeHint(ViewType) const override { return QSize(px(m_kind.width), px(m_kind.height)); }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        // The width of the sample before scaling serves as the number of points: 76 for styles,
        // 120 for layouts.
        if (const Node *root = m_picture.isNull() ? m_chart->root(m_kind.width) : nullptr) {
            // The look goes onto a copy of its own, as the thinned chart is shared by all items of
            // the model and must stay as it is for the next one.
            const std::unique_ptr<Node> copy = root->clone();
            m_kind.apply(*copy, m_number);
            // A look is in use if applying it changes nothing: both trees then give the same text.
            m_isInUse = copy->toFragment() == root->toFragment(); // files don't say which look was chosen
            KCTChartLayerControl *active = charts::active();
            m_picture = chartSample(*copy, rect.size(), m_kind.sample, active ? active->chart()->theme() : nullptr);
        }
        painter->setOpacity(model()->isEnable() ? 1 : 0.4);
        painter->drawPixmap(rect.topLeft(), m_picture);
        painter->setOpacity(1);
        if (m_isInUse)
            KDrawHelper::drawBorder(painter, rect, KAppSkin::instance()->colors().accent);
    }
    // The frame needs no reset, as m_isInUse is found again together with the next picture.
    void forget() { m_picture = QPixmap(); }

private:
    ShownChart *const m_chart;
    const LookKind &m_kind;
    const int m_number;
    QPixmap m_picture;
    bool m_isInUse = false;
};

class LookModel : public KGalleryAbstractModel {
public:
    LookModel(QObject *parent, const LookKind &kind)
        : KGalleryAbstractModel(KxApplication::coreApplication(), parent)
        , m_kind(kind)
    {
    }
    bool isEnable() const override { return m_enabled; }
    // Called with each update of the command, so it must be cheap while nothing changes.
    void follow(const QByteArray &markup, bool enabled)
    {
        // Compares the addresses of the buffers, not their text. Since m_known shares the buffer,
        // it can neither be freed nor written in place, so the same address means the same markup.
        if (markup.constData() == m_known.constData() && enabled == m_enabled)
            return;
        m_known = markup;
        m_enabled = enabled;
        // The shared copy goes before the pictures do, so that no item is drawn from the old
        // chart.
        m_chart.forget();
        const Node *root = charts::shown();
        const int wanted = root ? m_kind.count(*root) : 0;
        // Items are used again only if their number is the same. Going from 10 layouts to 7 clears
        // them all and makes 7 new ones.
        if (count() != wanted)
            clear();
        for (int i = 0; i < wanted; ++i) {
            // count() grows with each item added: after a clear, i = 0 meets a count of 0 and i =
            // 1 a count of 1, so each turn adds one.
            if (i < count())
                static_cast<LookItem *>(element(i))->forget();
            else
                addElement(new LookItem(this, &m_chart, m_kind, i + 1));
        }
        setDirty(false);
        changed();
    }

private:
    const LookKind &m_kind;
    ShownChart m_chart;
    QByteArray m_known;
    bool m_enabled = false;
};

class KChartLookCommand : public KGalleryCommand {
public:
    KChartLookCommand(QObject *host, QObject *parent, const LookKind &kind)
        : KGalleryCommand(host, parent)
        , m_kind(kind)
        , m_model(new LookModel(this, kind))
    {
        setDataSource(m_model);
    }
    void update() override
    {
        const bool can = charts::canChange();
        // Where the chart can't be changed, its markup isn't read. The model then follows an empty
        // array, and its items are drawn pale.
        m_model->follow(can ? charts::active()->chart()->markup() : QByteArray(), can);
        setEnabled(can);
    }

protected:
    void onIndexClicked(int index) override
    {
        // The same count from 1 as in follow(), where the item at place 0 got number 1.
        charts::change(m_kind.name, [&](Node &root) { m_kind.apply(root, index + 1); });
    }

private:
    const LookKind &m_kind;
    LookModel *m_model;
};

// Items, models and commands keep references to these two, so they live as long as the program.
// There are as many styles for any chart, while the number of layouts depends on the chart.
const LookKind kStyles { ChartSample::Small, 76, 54, applyStyle, [](const Node &) { return int(StyleCount); }, "Chart Style" },
    kLayouts { ChartSample::Whole, 120, 84, applyLayout, layoutCount, "Quick Layout" };

class KxVynChartStylesCommand : public KChartLookCommand {
public:
    KxVynChartStylesCommand(QObject *host, QObject *parent)
        : KChartLookCommand(host, parent, kStyles)
    {
    }
};

class KxVynChartLayoutsCommand : public KChartLookCommand {
public:
    KxVynChartLayoutsCommand(QObject *host, QObject *parent)
        : KChartLookCommand(host, parent, kLayouts)
    {
    }
};

class PaletteItem : public KGalleryModelAbstractItem {
public:
    PaletteItem(KGalleryAbstractModel *model, int palette)
        : KGalleryModelAbstractItem(model)
        , m_palette(palette)
    {
        setHSpace(px(4));
        setVSpace(px(2));
    }
    QSize sizeHint(ViewType) const override { return QSize(px(150), px(20)); }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        constexpr int Shown = 6;
        const auto slide = selection::slide();
        // Colours of a palette may be those of the theme, so without a slide and its theme nothing
        // is painted.
        drawing::IThemeAgent *theme = slide ? slide->getSlideLayer()->getGlobalData()->getThemeAgent() : nullptr;
        const SeenColors colors(theme);
        for (int i = 0; theme && i < Shown; ++i) {
            // The colour is a bare element with the prefix a:, which the reader can resolve only
            // inside a root that declares it. The name of that root doesn't matter.
            const QByteArray markup = "<a:x xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\">" + paletteColor(m_palette, i, Shown) + "</a:x>";
            xml::Reader reader(markup);
            if (!reader.readRoot())
                continue;
            dml::ReadContext c { reader };
            // At a scale of 1, 150 pixels give steps of 25: 23 of colour and 2 of gap.
            const int step = rect.width() / Shown;
            painter->fillRect(rect.left() + i * step, rect.top(), step - px(2), rect.height(), dml::readColorInside(c).toRgb(theme->colorInterpreter()));
        }
    }

private:
    const int m_palette;
};

class PaletteModel : public KGalleryAbstractModel {
public:
    explicit PaletteModel(QObject *parent)
        : KGalleryAbstractModel(KxApplication::coreApplication(), parent)
    {
        // Palettes count from 1, so the one at place 0 is number 1, as onIndexClicked() expects.
        for (int palette = 1; palette <= PaletteCount; ++palette)
            addElement(new PaletteItem(this, palette));
        setColumns(1); // colours of neighbours would read as one set
        setDirty(false);
    }
};

class KxVynChartColorsCommand : public KGalleryCommand {
public:
    KxVynChartColorsCommand(QObject *host, QObject *parent)
        : KGalleryCommand(host, parent)
    {
        // The palettes are the same for any chart, so the model is filled once, and update() has
        // only to enable the button.
        setDataSource(new PaletteModel(this));
    }
    void update() override { setEnabled(charts::canChange()); }

protected:
    void onIndexClicked(int index) override
    {
        charts::recolor("Change Colors", index + 1);
    }
};

const KCommandRegistration<KxVynChartStylesCommand, KxMainWindow> styles(u"KxVynChartStylesCommand");
const KCommandRegistration<KxVynChartLayoutsCommand, KxMainWindow> layouts(u"KxVynChartLayoutsCommand");
const KCommandRegistration<KxVynChartColorsCommand, KxMainWindow> colors(u"KxVynChartColorsCommand");

}
