// The usual kinds of charts at a click.
#include "core/app/command/command_factory.h"
#include "core/app/gallery/gallery_command.h"
#include "core/app/gallery/gallery_model.h"
#include "core/app/style/style.h"
#include "core/app/window/main_window.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/commands/charts/charts.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/ui/dialogs/charts/chart_sample.h"

#include <QCoreApplication>
#include <QPainter>

#include <set>

namespace {

// One kind of chart, shown by a small sample that is made at the first drawing and then reused.
class ChartItem : public KGalleryModelAbstractItem {
public:
    ChartItem(KGalleryAbstractModel *model, const chart::ChartKind &kind)
        : KGalleryModelAbstractItem(model)
        , type(kind.type)
    {
        setText(QCoreApplication::translate("Charts", kind.name));
    }
    QSize sizeHint(ViewType) const override { return { px(72), px(56) }; }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        const QRect place = rect.adjusted(px(4), px(4), -px(4), -px(4));
        // The sample keeps the colours it was made with; new ones come with new items, when the
        // model is rebuilt.
        if (m_sample.isNull())
            m_sample = chartSample(type, place.size(), ChartSample::Small);
        painter->drawPixmap(place, m_sample);
    }

    const chart::ChartType type;

private:
    QPixmap m_sample;
};

/// The first kind of each family.
class ChartTypeModel : public KGalleryAbstractModel {
public:
    using KGalleryAbstractModel::KGalleryAbstractModel;
    // Starts from an empty list each time, since the same model is filled again after it was
    // marked dirty.
    bool prepareItems() override
    {
        clear();
        std::set<uint32_t> families;
        // insert() reports true just for the first kind of a family. The test for offered stands
        // before it, so a kind that isn't offered doesn't use up its family's place.
        for (const chart::ChartKind &kind : chart::chartKinds()) {
            if (kind.offered && families.insert(chart::familyOf(kind.type)).second)
                addElement(new ChartItem(this, kind));
        }
        return true;
    }
    /// The colours are those of the slide in front.
    void on_galleryView_hide() override { setDirty(); }
};

class KxVynChartTypeGalleryCommand : public KxGalleryCommand {
public:
    KxVynChartTypeGalleryCommand(QObject *host, QObject *parent)
        : KxGalleryCommand(host, parent)
    {
        // The model is handed over empty; its items come from prepareItems.
        auto *model = new ChartTypeModel(nullptr, this);
        model->setColumns(4);
        setDataSource(model);
    }
    void update() override
    {
        IKVynView *view = selection::view();
        // The view is checked for null before its kind is asked. The slide sorter is ruled out
        // even when a slide is selected.
        setEnabled(selection::page() && selection::mayChange() && view && view->GetKind() != SorterView);
    }

protected:
    void onIndexClicked(int index) override
    {
        // Elements that aren't charts fail the cast and change nothing.
        if (const auto *item = dynamic_cast<const ChartItem *>(dataSource()->element(index)))
            charts::applyChartType(item->type);
    }
};

const KCommandRegistration<KxVynChartTypeGalleryCommand, KxMainWindow> types(u"KxVynChartTypeGalleryCommand");

}
