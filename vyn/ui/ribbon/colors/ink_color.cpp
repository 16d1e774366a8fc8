// The colour of pens: that of a running show, and that for slides. The description names the command.
#include "core/app/command/command_factory.h"
#include "core/app/style/style.h"
#include "core/app/window/main_window.h"
#include "core/layer/command_ids.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/ui/ribbon/colors/color_commands.h"
#include "vyn/ui/ribbon/colors/color_models.h"

namespace {

// Keeps the last colour in step with the command's state: update() reads it from the state, and
// putColor() sends a picked one back in the same byte order.
class KxVynInkColorCommand : public KxVynColorCommand {
public:
    // Twelve colours in six columns make two rows, the height the embedded variant below reckons
    // with.
    KxVynInkColorCommand(QObject *host, QObject *parent)
        : KxVynColorCommand(host, parent,
            new KPaletteColorModel(KxColorModel::Ink, 6,
                { 0xFFFFFF, 0x000000, 0xC00000, 0xFF0000, 0xFFC000, 0xFFFF00, 0x92D050, 0x00B050, 0x00B0F0, 0x0070C0, 0x002060, 0x7030A0 }))
    {
    }
    QWidget *createExtendedWidget(QWidget *parent) override
    {
        QWidget *list = KxVynColorCommand::createExtendedWidget(parent);
        // Has to come before the next line, which marks the last colour in the list; otherwise a
        // colour changed elsewhere would leave the old one marked.
        update();
        static_cast<KxColorModel *>(dataSource())->putIndexByThemeClr(lastColor(), false);
        return list;
    }
    void update() override
    {
        const CommandState state = stateOf(CommandCall::here(command()));
        setEnabled(state.enabled);
        // The value holds red in its lowest byte, the reverse of QRgb: 0xC07000 is red 0, green
        // 0x70 and blue 0xC0. A disabled command keeps the last colour it had.
        if (state.enabled)
            setLastColor(QColor(state.value & 0xFF, state.value >> 8 & 0xFF, state.value >> 16 & 0xFF));
        updateColorIcon(lastColor().toQColor());
    }
    void putColor(KxColorModel *, const KThemeColorItem &item, bool) override
    {
        const QColor color = item.toQColor();
        // Alpha is widened before the shift, as 255 << 24 doesn't fit into a 32-bit int. Opaque
        // 0x0070C0 becomes 0xFFC07000.
        CommandValue value(color.red() | color.green() << 8 | color.blue() << 16 | qint64(color.alpha()) << 24);
        runCommand(CommandCall::here(command(), &value));
    }

private:
    // Any other value of the property, or none, means CmdInkColor.
    uint32_t command() const { return property("zavCmd") == QLatin1String("InkDrawColorItem") ? CmdInkDrawColorItem : CmdInkColor; }
};

/// The colours themselves, where there is room for them.
class KxVynInkColorEmbedCommand : public KxVynInkColorCommand {
public:
    using KxVynInkColorCommand::KxVynInkColorCommand;
    // The same list as in the drop-down, so the current colour is marked here as well.
    QWidget *createPocketWidget(QWidget *parent) override
    {
        QWidget *colors = createExtendedWidget(parent);
        colors->setFixedSize(px(120), px(52)); // two rows
        return colors;
    }
};

/// Of strokes on slides, which know no gradients.
class KxVynInkLineColorCommand : public KxVynLineColorCommand {
public:
    KxVynInkLineColorCommand(QObject *host, QObject *parent)
        : KxVynLineColorCommand(host, parent)
    {
        // The flag belongs to the model, which the base constructor has to have set as data source
        // before this cast.
        static_cast<KxColorModel *>(dataSource())->hideGradientFillEntrance(true);
    }
};

const KCommandRegistration<KxVynInkColorCommand, KxMainWindow> ink(u"KxVynInkColorCommand");
const KCommandRegistration<KxVynInkLineColorCommand, KxMainWindow> strokes(u"KxVynInkLineColorCommand");
const KCommandRegistration<KxVynInkColorEmbedCommand, KxMainWindow> embedded(u"KxVynInkColorEmbedCommand");

}
