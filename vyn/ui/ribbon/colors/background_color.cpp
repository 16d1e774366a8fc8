#include "vyn/ui/ribbon/colors/background_color.h"

#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/window/main_window.h"
#include "core/layer/format_guard.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/ui/ribbon/colors/color_models.h"

namespace {

const KCommandRegistration<KxVynBackgroundColorCommand, KxMainWindow> background(u"KxVynBackgroundColorCommand");

class KxVynBackgroundColorModel : public kxVynColorModel {
public:
    KxVynBackgroundColorModel()
        : kxVynColorModel(Background, true, KxVynBackgroundColorCommand::tr("As in the Layout"))
    {
    }
};

void forEachPage(const std::function<void(ISlideBase *)> &change)
{
    changeInStep(KxApplication::coreApplication(), KxVynBackgroundColorCommand::tr("Background"), [&] {
        const std::vector<ISlide *> slides = selection::slides();
        for (ISlide *slide : slides)
            change(slide);
        const auto shown = selection::slide();
        if (slides.empty() && shown)
            change(shown.get());
    });
}

void fillPage(ISlideBase *page, const drawing::Fill &fill)
{
    page->setFollowMasterBackground(0);
    if (VynBackground *own = page->getBackground(1))
        own->setFill(fill);
    page->getSlideLayer()->onBackgroundChanged();
}

}

KxVynBackgroundColorCommand::KxVynBackgroundColorCommand(QObject *host, QObject *parent)
    : KxVynColorCommand(host, parent, new KxVynBackgroundColorModel)
{
}

void KxVynBackgroundColorCommand::update()
{
    setEnabled(selection::slide() && !isActiveDocumentReadOnly());
    updateColorIcon(lastColor().toQColor());
}

void KxVynBackgroundColorCommand::putColor(KxColorModel *, const KThemeColorItem &color, bool noColor)
{
    forEachPage([&](ISlideBase *page) {
        if (!noColor)
            return fillPage(page, drawing::Fill(color));
        page->removeBackground();
        page->getSlideLayer()->onBackgroundChanged();
    });
}

void KxVynBackgroundColorCommand::applyGradient(int index)
{
    if (const auto *item = qobject_cast<KxGradientFillItem *>(dataSource()->element(index)))
        forEachPage([fill = item->toFill()](ISlideBase *page) { fillPage(page, fill); });
}
