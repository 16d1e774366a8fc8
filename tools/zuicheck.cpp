// Checks the description of the commands without a display; runs as a test:
//     zuicheck [--all]     (--all also lists warnings)
// Faults: elements nobody knows, core commands that don't exist, names given twice or to nothing, menus and commands
// that code looks up and the file lacks, theme icons that the icon theme lacks.
#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/style/icon_loader.h"
#include "core/app/style/skin.h"
#include "vyn/shell/registration/legacy_command_names.h"
#include "vyn/shell/window/main_window.h"

#include <cstdio>

namespace {

/// Names that the program asks the command tree for.
constexpr const char *WantedCommands[] = { "ObjectSelect", "ToolBarGroup", "ShapeEffects", "FontEffects", "shape_shadow_ostrel",
    "shape_reflection_ostrel", "shape_softedges_ostrel", "font_shadow_ostrel", "font_reflection_ostrel", "font_transform_ostrel", "BrowseSelect",
    "BrowseSelectSlide", "SlideSmartWidget", "NewSlideSmartWidget", "ChangeLayoutSmartWidget", "ChangePaste", "NewSlideGalleryOnThumbViewBottom",
    "NewSlideQuickBtnOnThumbViewBotton", "EndShow", "PodiumCommentZoomIn", "PodiumCommentZoomOut", "PlayAudioCurPage", "PlayAudioAcrossPage",
    "SlideShowFromCurrent", "SlideShowVideoExport", "TableStyleGallery", "RB_TableStyleOption", "RB_ClearTableStyle", "CT_StudentTools",
    "InsertHyperlinkAlwaysVisible", "SaveFile", "CT_File", "CT_SlideShow", "CT_WorkSpace" };

constexpr const char *WantedMenus[] = { "Slide Miniature Popup Menu", "Layout Miniature Popup Menu", "Master Miniature Popup Menu",
    "None Slide Miniature Popup Menu", "Section Miniature Popup Menu", "Slide Object in Slide Sorter Popup Menu", "Slide Background Popup Menu",
    "Text Edit Popup Menu", "TextBox Popup Menu", "Notes Pane Popup Menu", "Outline Popup Menu", "Table Cell Popup Menu", "Tables Popup Menu",
    "GuideLine Popup Menu", "Ruler Popup Menu", "Comment Popup Menu", "Ink Popup Menu", "Sound Popup Menu", "Video Popup Menu", "Svg Popup Menu",
    "Motion Path Popup Menu", "Motion Path Segment Popup Menu", "Motion Path Point Popup Menu", "Chart Area Popup Menu", "Org Chart Popup Menu",
    "Diagram Popup Menu", "JdeControl Popup Menu", "Picture Context Menu", "Word Art Context Menu", "Curve", "Connector", "OLE Object", "Shapes",
    "ActiveX Control", "Curve Segment", "Curve Point", "Curve Point For VML", "Rotate Mode", "Paint Brush Popup Menu", "Spotlight Popup Menu",
    "More Options Popup Menu", "TabMenu Popup Menu", "TextEdit Floatbar", "TextEditSel Floatbar" };

int s_faults = 0;

void fault(const QString &text)
{
    std::printf("%s\n", qUtf8Printable(text));
    ++s_faults;
}

}

int main(int argc, char **argv)
{
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    KxApplication application(argc, argv, QStringLiteral("vyn"), QStringLiteral("Office"));
    const bool all = application.arguments().contains(QStringLiteral("--all"));
    KAppSkin::instance()->setMode(KAppSkin::Mode::Light);
    QIcon::setThemeName(QStringLiteral("breeze"));
    ensureLegacyCommandNames();

    KxVynMainWindow window(&application, nullptr);
    KCommands commands(&window);
    QString path;
    window.ribbonDescriptionFile(path);
    commands.load(path);
    for (const QString &text : commands.faults())
        fault(text);

    for (const char *name : WantedCommands) {
        if (!commands.findCommand(QLatin1String(name)))
            fault(QStringLiteral("nothing is called %1").arg(QLatin1String(name)));
    }
    for (const char *name : WantedMenus) {
        if (!commands.menu(QLatin1String(name)))
            fault(QStringLiteral("there is no menu %1").arg(QLatin1String(name)));
    }
    const KIconLoader *icons = KIconLoader::instance();
    for (auto entry = icons->map().begin(); entry != icons->map().end(); ++entry) {
        if (!QIcon::hasThemeIcon(entry.value()))
            fault(QStringLiteral("map.ini: the icon theme has no %1").arg(entry.value()));
    }
    for (KCommand *command : commands.all()) {
        if (!command->iconName().isEmpty() && !command->isIconGuessed() && !icons->exists(command->iconName()))
            fault(QStringLiteral("%1 has no picture by the name %2").arg(command->commandName(), command->iconName()));
    }
    if (all) {
        for (const QString &name : commands.unknownClasses())
            std::printf("no class yet: %s\n", qUtf8Printable(name));
    }
    std::printf("%d commands, %d faults\n", commands.all().size(), s_faults);
    return s_faults ? 1 : 0;
}
