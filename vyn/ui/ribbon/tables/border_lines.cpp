// How wide and how dashed borders of tables are.
#include "core/app/command/command_factory.h"
#include "core/app/gallery/colors.h"
#include "core/app/gallery/gallery_command.h"
#include "core/app/window/main_window.h"
#include "core/base/units.h"
#include "core/layer/application.h"
#include "vyn/commands/tables/table_borders.h"
#include "vyn/commands/tables/tables.h"
#include "vyn/ui/galleries/tables/border_samples.h"

#include <QCoreApplication>

namespace {

/// Borders get the chosen line when they are drawn next.
class BorderLineCommand : public KxGalleryCommand {
public:
    // Sets the data source here, so that the constructors of derived classes can already fill it.
    BorderLineCommand(QObject *host, QObject *parent)
        : KxGalleryCommand(host, parent)
    {
        auto *model = new KGalleryAbstractModel(nullptr, this);
        model->setColumns(1);
        setDataSource(model);
    }
    void update() override { setEnabled(tables::canChoosePen()); }
    void beforePopup() override
    {
        // The pen can be changed by other commands too, so the mark is worked out anew at each
        // opening. An index of -1 stands for a line that isn't in the list.
        dataSource()->setCurrentIndex(indexOf(tables::pen()));
        KxGalleryCommand::beforePopup();
    }

protected:
    // The steps are the same for both galleries: read the pen, let the derived class change its
    // one trait, write the pen back. The other traits stay as they were.
    void onIndexClicked(int index) override
    {
        drawing::Outline line = tables::pen();
        choose(line, index);
        tables::setPen(line);
    }
    // The inverse of choose: the index under which the trait of this line is offered.
    virtual int indexOf(const drawing::Outline &line) const = 0;
    virtual void choose(drawing::Outline &line, int index) const = 0;
};

class KxVynBorderWidthGalleryCommand : public BorderLineCommand {
public:
    KxVynBorderWidthGalleryCommand(QObject *host, QObject *parent)
        : BorderLineCommand(host, parent)
        , m_items(addBorderWidths(dataSource()))
    {
        // The order matters, since indexOf and choose treat an index as a place in kBorderPoints.
        for (BorderSampleItem *item : m_items)
            dataSource()->addElement(item);
        dataSource()->setDirty(false);
    }
    void beforePopup() override
    {
        // Shows each width with the present dash and colour of the pen. This comes before the base
        // call, so the samples are up to date before the popup goes on.
        for (BorderSampleItem *item : m_items) {
            item->setDash(tables::pen().dashType());
            item->setColor(KThemeColorItem(tables::pen().fill().color()).toQColor());
        }
        BorderLineCommand::beforePopup();
    }

    // An empty pen draws nothing, so there is no width to choose until it has a line again.
    void update() override { setEnabled(tables::canChoosePen() && !tables::isPenEmpty()); }

private:
    int indexOf(const drawing::Outline &line) const override
    {
        // Compares exactly, in points: 19050 EMU give 1.5. A width between the offered ones isn't
        // rounded to a neighbour but gives -1.
        const auto *found = std::find(kBorderPoints.begin(), kBorderPoints.end(), line.width() / EmuPerPoint);
        return found == kBorderPoints.end() ? -1 : int(found - kBorderPoints.begin());
    }
    void choose(drawing::Outline &line, int index) const override { line.setWidth(kBorderPoints[size_t(index)] * EmuPerPoint); }

    const QVector<BorderSampleItem *> m_items;
};

class KxVynBorderStyleGalleryCommand : public BorderLineCommand {
public:
    KxVynBorderStyleGalleryCommand(QObject *host, QObject *parent)
        : BorderLineCommand(host, parent)
    {
        for (BorderSampleItem *item : addBorderDashes(dataSource()))
            dataSource()->addElement(item);
        // Must be added last. Its index is then the number of dashes, which is what indexOf
        // returns for an empty pen.
        dataSource()->addElement(
            new BorderSampleItem(dataSource(), drawing::DashSolid, 0, QCoreApplication::translate("Tables", "No Border")));
        dataSource()->setDirty(false);
    }

private:
    int indexOf(const drawing::Outline &line) const override
    {
        const auto *found = std::find(kBorderDashes.begin(), kBorderDashes.end(), line.dashType());
        // The empty pen is tested first, because it still has a dash type that would mark a dash
        // instead of "No Border". A dash that isn't offered counts as the first one.
        return tables::isPenEmpty() ? int(kBorderDashes.size()) : found == kBorderDashes.end() ? 0 : int(found - kBorderDashes.begin());
    }
    // The index may be one past the dashes, for "No Border", so it goes to setDash as it is and
    // isn't looked up in kBorderDashes here.
    void choose(drawing::Outline &line, int index) const override { tables::setDash(line, index); }
};

const KCommandRegistration<KxVynBorderWidthGalleryCommand, KxMainWindow> width(u"KxVynBorderWidthGalleryCommand");
const KCommandRegistration<KxVynBorderStyleGalleryCommand, KxMainWindow> style(u"KxVynBorderStyleGalleryCommand");

}
