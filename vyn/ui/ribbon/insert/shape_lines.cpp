// How wide and how dashed the lines of shapes are.
#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/command/format_helper.h"
#include "core/app/gallery/preview_gallery.h"
#include "core/app/window/main_window.h"
#include "core/base/units.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/ui/galleries/tables/border_samples.h"

#include <algorithm>

namespace {

class ShapeLineCommand : public KPreviewGalleryCommand {
public:
    ShapeLineCommand(QObject *host, QObject *parent, QVector<BorderSampleItem *> (*samples)(KGalleryAbstractModel *))
        : KPreviewGalleryCommand(host, parent)
    {
        auto *model = new KGalleryAbstractModel(nullptr, this);
        model->setColumns(1);
        for (BorderSampleItem *item : samples(model))
            model->addElement(item);
        model->setDirty(false);
        setPreviewedSource(model);
    }
    void update() override { setEnabled(!selection::shapes().isEmpty() && !isActiveDocumentReadOnly()); }
    void beforePopup() override
    {
        int current = -1;
        if (const FormatTargetPtr target = KxFormatGetter::active().target(FormatOptionShape))
            target->read(FormatReach::Members, [&](FormatItem &item) { return current = indexOf(item.line()), S_FALSE; });
        dataSource()->setCurrentIndex(current);
        KPreviewGalleryCommand::beforePopup();
    }

protected:
    void apply(int index) override
    {
        KxFormatGetter::active().change(FormatOptionShape, step(), FormatReach::Members, [&](FormatItem &item) {
            drawing::Outline line = item.ownLine();
            // Who chooses a line wants to see one.
            if (item.line().fill().type() == drawing::FillNone)
                line.setFill(drawing::Fill(drawing::Color(drawing::Color::Text1)));
            choose(line, size_t(index));
            return item.setLine(line);
        });
    }
    virtual int indexOf(const drawing::Outline &line) const = 0;
    virtual void choose(drawing::Outline &line, size_t index) const = 0;
};

template <class List, class Value> int placeIn(const List &list, const Value &value)
{
    const auto found = std::find(list.begin(), list.end(), value);
    return found == list.end() ? -1 : int(found - list.begin());
}

class KxVynSAShapesLineStyleCommand : public ShapeLineCommand {
public:
    KxVynSAShapesLineStyleCommand(QObject *host, QObject *parent)
        : ShapeLineCommand(host, parent, addBorderWidths)
    {
    }

private:
    QString step() const override { return QCoreApplication::translate("KxVynLineColorCommand", "Line Width"); }
    int indexOf(const drawing::Outline &line) const override { return placeIn(kBorderPoints, line.width() / EmuPerPoint); }
    void choose(drawing::Outline &line, size_t index) const override { line.setWidth(kBorderPoints[index] * EmuPerPoint); }
};

class KxVynSAShapesDashStyleCommand : public ShapeLineCommand {
public:
    KxVynSAShapesDashStyleCommand(QObject *host, QObject *parent)
        : ShapeLineCommand(host, parent, addBorderDashes)
    {
    }

private:
    QString step() const override { return QCoreApplication::translate("KxVynLineColorCommand", "Dash Style"); }
    int indexOf(const drawing::Outline &line) const override { return placeIn(kBorderDashes, line.dashType()); }
    void choose(drawing::Outline &line, size_t index) const override
    {
        line.setDashType(kBorderDashes[index]);
        line.removeCustomDash();
    }
};

const KCommandRegistration<KxVynSAShapesLineStyleCommand, KxMainWindow> widths(u"KxVynSAShapesLineStyleCommand");
const KCommandRegistration<KxVynSAShapesDashStyleCommand, KxMainWindow> dashes(u"KxVynSAShapesDashStyleCommand");

}
