// How wide and how dashed borders of tables are.
#include "core/app/command/command_factory.h"
#include "core/app/gallery/gallery_command.h"
#include "core/app/gallery/gallery_model.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/main_window.h"
#include "core/drawing/outline.h"
#include "core/layer/application.h"
#include "vyn/commands/tables/table_borders.h"
#include "vyn/commands/tables/tables.h"

#include <QCoreApplication>
#include <QPainter>

namespace {

constexpr double Point = 12700; // EMU

class LineItem : public KGalleryModelAbstractItem {
public:
    LineItem(KGalleryAbstractModel *model, double points, Qt::PenStyle style, const QString &text)
        : KGalleryModelAbstractItem(model)
        , m_points(points)
        , m_style(style)
    {
        setText(text);
        setDetail(text);
    }
    QSize sizeHint(ViewType) const override { return { px(150), px(26) }; }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        const QColor ink = KAppSkin::instance()->colors().text;
        const int names = px(52), margin = px(10);
        KDrawHelpFunc::drawColorText(painter, QRect(rect.left() + margin, rect.top(), names, rect.height()), Qt::AlignLeft | Qt::AlignVCenter, text(), ink);
        const int left = rect.left() + margin + (text().isEmpty() ? 0 : names);
        painter->save();
        painter->setPen(QPen(ink, KQIVStyle::dpiScaled(m_points * 4 / 3), m_style, Qt::FlatCap));
        painter->drawLine(left, rect.center().y(), rect.right() - margin, rect.center().y());
        painter->restore();
    }

private:
    double m_points;
    Qt::PenStyle m_style;
};

/// The selected cells get the chosen line at once, and so does all that is drawn later.
class BorderLineCommand : public KxGalleryCommand {
public:
    BorderLineCommand(QObject *host, QObject *parent)
        : KxGalleryCommand(host, parent)
    {
        auto *model = new KGalleryAbstractModel(nullptr, this);
        model->setColumns(1);
        setDataSource(model);
    }
    void update() override { setEnabled(tables::canChange()); }
    void beforePopup() override
    {
        dataSource()->setCurrentIndex(indexOf(tables::pen()));
        KxGalleryCommand::beforePopup();
    }

protected:
    void onIndexClicked(int index) override
    {
        drawing::Outline line = tables::pen();
        choose(line, index);
        tables::choosePen(line);
    }
    virtual int indexOf(const drawing::Outline &line) const = 0;
    virtual void choose(drawing::Outline &line, int index) const = 0;
};

constexpr double kWidths[] = { 0.25, 0.5, 0.75, 1, 1.5, 2.25, 3, 4.5, 6 };

class KxVynBorderWidthGalleryCommand : public BorderLineCommand {
public:
    KxVynBorderWidthGalleryCommand(QObject *host, QObject *parent)
        : BorderLineCommand(host, parent)
    {
        for (const double width : kWidths)
            dataSource()->addElement(new LineItem(dataSource(), width, Qt::SolidLine,
                QCoreApplication::translate("KxVynBorderWidthItem", "%1 pt").arg(width)));
        dataSource()->setDirty(false);
    }

private:
    int indexOf(const drawing::Outline &line) const override
    {
        const auto *found = std::find(std::begin(kWidths), std::end(kWidths), line.width() / Point);
        return found == std::end(kWidths) ? -1 : int(found - kWidths);
    }
    void choose(drawing::Outline &line, int index) const override { line.setWidth(kWidths[index] * Point); }
};

constexpr std::pair<drawing::LineDashType, Qt::PenStyle> kDashes[] = { { drawing::DashSolid, Qt::SolidLine }, { drawing::DashSysDot, Qt::DotLine },
    { drawing::DashDash, Qt::DashLine }, { drawing::DashDashDot, Qt::DashDotLine }, { drawing::DashLgDashDotDot, Qt::DashDotDotLine } };

class KxVynBorderStyleGalleryCommand : public BorderLineCommand {
public:
    KxVynBorderStyleGalleryCommand(QObject *host, QObject *parent)
        : BorderLineCommand(host, parent)
    {
        for (const auto &dash : kDashes)
            dataSource()->addElement(new LineItem(dataSource(), 1.5, dash.second, {}));
        dataSource()->setDirty(false);
    }

private:
    int indexOf(const drawing::Outline &line) const override
    {
        const auto *found = std::find_if(std::begin(kDashes), std::end(kDashes), [&](const auto &dash) { return dash.first == line.dashType(); });
        return found == std::end(kDashes) ? 0 : int(found - kDashes);
    }
    void choose(drawing::Outline &line, int index) const override { line.setDashType(kDashes[index].first); }
};

const KCommandRegistration<KxVynBorderWidthGalleryCommand, KxMainWindow> width(u"KxVynBorderWidthGalleryCommand");
const KCommandRegistration<KxVynBorderStyleGalleryCommand, KxMainWindow> style(u"KxVynBorderStyleGalleryCommand");

}
