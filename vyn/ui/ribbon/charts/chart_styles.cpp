// Styles and colours of charts, shown with the chart that is selected.
#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/gallery/gallery_command.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/main_window.h"
#include "core/chart/chart_layer.h"
#include "core/chart/chart_view.h"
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

class StyleItem : public KGalleryModelAbstractItem {
public:
    StyleItem(KGalleryAbstractModel *model, int style)
        : KGalleryModelAbstractItem(model)
        , m_style(style)
    {
        setText(QCoreApplication::translate("Charts", "Style %1").arg(style));
        setHSpace(px(3));
        setVSpace(px(3));
    }
    QSize sizeHint(ViewType) const override { return QSize(px(76), px(54)); }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        const Node *root = charts::shown();
        if (root && m_picture.isNull()) {
            const std::unique_ptr<Node> copy = root->clone();
            applyStyle(*copy, m_style);
            m_picture = chartSample(*copy, rect.size(), ChartSample::Small);
        }
        painter->setOpacity(model()->isEnable() ? 1 : 0.4);
        painter->drawPixmap(rect.topLeft(), m_picture);
        painter->setOpacity(1);
    }
    void forget() { m_picture = QPixmap(); }

private:
    const int m_style;
    QPixmap m_picture;
};

class StyleModel : public KGalleryAbstractModel {
public:
    explicit StyleModel(QObject *parent)
        : KGalleryAbstractModel(KxApplication::coreApplication(), parent)
    {
        for (int style = 1; style <= StyleCount; ++style)
            addElement(new StyleItem(this, style));
        setDirty(false);
    }
    bool isEnable() const override { return m_enabled; }
    void follow(const QByteArray &markup, bool enabled)
    {
        if (markup.constData() == m_known.constData() && enabled == m_enabled)
            return;
        m_known = markup;
        m_enabled = enabled;
        for (int i = 0; i < count(); ++i)
            static_cast<StyleItem *>(element(i))->forget();
        changed();
    }

private:
    QByteArray m_known;
    bool m_enabled = false;
};

class KxVynChartStylesCommand : public KGalleryCommand {
public:
    KxVynChartStylesCommand(QObject *host, QObject *parent)
        : KGalleryCommand(host, parent)
        , m_model(new StyleModel(this))
    {
        setDataSource(m_model);
    }
    void update() override
    {
        const bool can = charts::canChange();
        m_model->follow(can ? charts::active()->chart()->markup() : QByteArray(), can);
        setEnabled(can);
    }

protected:
    void onIndexClicked(int index) override
    {
        static const NamedText name { "zav_chart", "Chart Style", "ChartStyle" };
        charts::change(name, [index](Node &root) { applyStyle(root, index + 1); });
    }

private:
    StyleModel *m_model;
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
        drawing::IThemeAgent *theme = slide ? slide->getSlideLayer()->getGlobalData()->getThemeAgent() : nullptr;
        for (int i = 0; theme && i < Shown; ++i) {
            const QByteArray markup = "<a:x xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\">" + paletteColor(m_palette, i, Shown) + "</a:x>";
            xml::Reader reader(markup);
            if (!reader.readRoot())
                continue;
            dml::ReadContext c { reader };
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
        for (int palette = 1; palette <= PaletteCount; ++palette)
            addElement(new PaletteItem(this, palette));
        setDirty(false);
    }
};

class KxVynChartColorsCommand : public KGalleryCommand {
public:
    KxVynChartColorsCommand(QObject *host, QObject *parent)
        : KGalleryCommand(host, parent)
    {
        setDataSource(new PaletteModel(this));
    }
    void update() override { setEnabled(charts::canChange()); }

protected:
    void onIndexClicked(int index) override
    {
        static const NamedText name { "zav_chart", "Change Colors", "ChartColors" };
        charts::change(name, [index](Node &root) { applyPalette(root, index + 1); });
    }
};

const KCommandRegistration<KxVynChartStylesCommand, KxMainWindow> styles(u"KxVynChartStylesCommand");
const KCommandRegistration<KxVynChartColorsCommand, KxMainWindow> colors(u"KxVynChartColorsCommand");

}
