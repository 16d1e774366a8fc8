// Shows the main window with its ribbon and commands that only say what they would do:
//     ribbonshow [--tab NAME] [--size WxH] [--dark] [--disabled] [--contexts] [--picture FILE]
// With --picture it writes what the window looks like and ends.
#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/command/legacy_command.h"
#include "core/app/command/tab_command.h"
#include "core/app/ribbon/ribbon.h"
#include "core/app/style/style.h"
#include "core/app/window/sub_window.h"
#include "vyn/shell/registration/legacy_command_names.h"
#include "vyn/shell/window/main_window.h"

#include <QCommandLineParser>
#include <QLabel>
#include <QSet>
#include <QTimer>

#include <cstdio>

namespace {

/// Every command is usable; those that were run once are checked.
class StandIn : public zbase::KFakeUnknown<IActionTarget> {
public:
    bool usable = true;

    HRESULT Get(const GUID *, ULONG code, void *, void *out) override
    {
        if (!out)
            return S_OK;
        ZVALUE &answer = *static_cast<ZVALUE *>(out);
        const uint32_t id = code & 0xFFFF;
        switch (code >> 16) {
        case StateVisible:
            answer = 1;
            return S_OK;
        case StateEnabled:
            answer = usable;
            return S_OK;
        case StateChecked:
            answer = m_on.contains(id);
            return S_OK;
        case StateText:
            answer = reinterpret_cast<ZVALUE>(SysAllocString(id == 42023 ? u"Liberation Sans" : id == 42024 ? u"18" : u""));
            return S_OK;
        default:
            return S_OK;
        }
    }
    HRESULT Exec(const GUID *, ULONG id, OLECMDEXECOPT, IDataPump *) override
    {
        std::printf("run %u\n", unsigned(id));
        std::fflush(stdout);
        if (!m_on.remove(id))
            m_on.insert(id);
        return S_OK;
    }

private:
    QSet<uint32_t> m_on;
};

}

int main(int argc, char **argv)
{
    KxApplication application(argc, argv, QStringLiteral("vyn"), QStringLiteral("Office"));
    QGuiApplication::setApplicationDisplayName(QStringLiteral("Presentation"));
    QCommandLineParser options;
    options.addOptions({ { "tab", "Tab to open.", "name" }, { "size", "Size of the window.", "WxH", "1280x800" }, { "dark", "The dark theme." },
        { "disabled", "Nothing can be used." }, { "contexts", "Show the tabs of all contexts." }, { "picture", "Write a picture and end.", "file" } });
    options.addHelpOption();
    options.process(application);
    KAppSkin::instance()->setMode(options.isSet("dark") ? KAppSkin::Mode::Dark : KAppSkin::Mode::Light);

    ensureLegacyCommandNames();
    StandIn target;
    target.usable = !options.isSet("disabled");
    KxVynMainWindow window(&application, nullptr);
    window.Set_ActionTarget(&target);
    application.addMainWindow(&window);
    for (const char *name : { "Quarterly Report.pptx", "Untitled 1" }) {
        auto *page = new QLabel;
        page->setWindowTitle(name);
        page->setAlignment(Qt::AlignCenter);
        window.getMdiArea()->addSubWindow(page);
    }
    const QStringList size = options.value("size").split('x');
    window.resize(size.value(0).toInt(), size.value(1).toInt());
    window.show();
    const auto arrange = [&] {
        for (KCommand *command : window.commands()->all()) {
            if (options.isSet("contexts") && qobject_cast<KxContextCategory *>(command))
                command->setVisible(true);
        }
        if (options.isSet("tab"))
            window.headerBar()->setCurrentTab(options.value("tab"));
    };
    arrange();
    if (options.isSet("picture")) {
        QTimer::singleShot(300, &window, [&] {
            KxApplication::ForceIdle();
            arrange();
            QApplication::processEvents();
            window.grab().save(options.value("picture"));
            application.quit();
        });
    }
    return application.exec();
}
