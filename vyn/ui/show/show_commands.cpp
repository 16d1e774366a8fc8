// Buttons of the ribbon that set shows up.
#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/command/legacy_command.h"
#include "core/app/dialog/message_box.h"
#include "core/app/window/main_window.h"
#include "core/base/variant.h"
#include "core/layer/application.h"
#include "core/layer/document.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/presentation_info.h"
#include "vyn/api/interfaces/show.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/document/presentation.h"
#include "vyn/ui/show/display_settings.h"
#include "vyn/ui/show/set_up_show_dialog.h"

#include <QCoreApplication>

using zbase::tv_stdptr;

namespace {

// Gives null without an application or an active document, so a caller has to expect that.
tv_stdptr<vynoldapi::_Presentation> activePresentation()
{
    IKApplication *application = KxApplication::coreApplication();
    IKDocument *document = application ? application->activeDocument() : nullptr;
    return document ? zbase::queryInterface<vynoldapi::_Presentation>(document) : nullptr;
}

class KxVynSetUpShowCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    void update() override
    {
        IPresentation *presentation = selection::presentation();
        // The presentation is tested first because the slides are asked of it. The button stays
        // off without a first slide or where the selection may not be changed.
        setEnabled(presentation && presentation->slides()->item(0) && selection::mayChange());
    }
    void onTriggered() override
    {
        // The presentation is looked up again at the click, as the active document may have
        // changed since update() ran. Without one the click does nothing.
        if (const auto presentation = activePresentation())
            runDialog(KxSetupShowDlg::Id, presentation.get());
    }
};

class KxVynExtendModeGuideCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    void onTriggered() override { runDialog(KxVynExtendModeGuideDlg::Id, nullptr); }
};

/// Plays one of the custom shows, or leads to the dialog that makes them.
class KxVynCustomShowsCommand : public KListCommand {
public:
    using KListCommand::KListCommand;
    void update() override { setEnabled(selection::presentation()); }
    // Builds the list anew each time it opens, so that shows made or renamed in the meantime
    // appear. The base class comes last, when the entries are complete.
    void beforePopup() override
    {
        clearSubCommands(true);
        for (const QString &name : names()) {
            auto *show = new KTriggerCommand(host(), this);
            // A single & in the text of a command marks its shortcut letter and is not shown. A
            // show named "Q&A" is therefore written "Q&&A", while the slot below keeps the real
            // name to start it by.
            show->setText(QString(name).replace(QLatin1Char('&'), QLatin1String("&&")));
            // The name is captured by value, as the list it comes from is gone by the time of the
            // click. The presentation is not captured but looked up then.
            connect(show, &KCommand::triggered, this, [name] {
                if (const auto info = activePresentation().query<IKPresentationInfo>())
                    info->StartNamedSlideShow(name);
            });
            addSubCommand(show);
        }
        // Without shows there is nothing to set apart, and the entry for the dialog stands alone.
        if (!entries().isEmpty())
            addSeparator();
        auto *all = new KxLegacyTriggerCommand(host(), this, QStringLiteral("CustomShows"));
        all->setText(QCoreApplication::translate("KxVynCustomShowsCommand", "Custom &Shows..."));
        addSubCommand(all);
        KListCommand::beforePopup();
    }

private:
    // The names come in the order of the collection. The list is empty when there is no
    // presentation or when its settings or shows can't be had.
    static QStringList names()
    {
        QStringList found;
        tv_stdptr<vynoldapi::SlideShowSettings> settings;
        tv_stdptr<vynoldapi::NamedSlideShows> shows;
        int32_t count = 0;
        const auto presentation = activePresentation();
        if (!presentation || FAILED(presentation->get_SlideShowSettings(settings.put()))
            || FAILED(settings->get_NamedSlideShows(shows.put())))
            return found;
        shows->get_Count(&count);
        // The collection counts from 1, so with three shows the loop asks for 1, 2 and 3. A show
        // whose item or name can't be read is left out, and the rest still appear.
        for (int32_t i = 1; i <= count; ++i) {
            tv_stdptr<vynoldapi::NamedSlideShow> show;
            zbase::tv_bstr name;
            if (SUCCEEDED(shows->Item(KVariant(i), show.put())) && SUCCEEDED(show->get_Name(name.put())))
                found.append(name.toQString());
        }
        return found;
    }
};

// Nothing reads these constants; constructing them when the program starts is what registers each
// class under its name for the main window.
const KCommandRegistration<KxVynSetUpShowCommand, KxMainWindow> setUp(u"KxVynSetUpShowCommand");
const KCommandRegistration<KxVynExtendModeGuideCommand, KxMainWindow> guide(u"KxVynExtendModeGuideCommand");
const KCommandRegistration<KxVynCustomShowsCommand, KxMainWindow> customShows(u"KxVynCustomShowsCommand");

}
