/*
 * Runs the application as a whole inside a TestProgram and checks what callers outside it can see.
 * A listener on the stack counts notices and records events, and its fields let a test stop an
 * event or refuse a file. The first tests follow the holds that keep the program alive, such as
 * presentations, locks and preview references, until the quit notice comes. Others restart the
 * core or switch on sharing with the suite to see which settings survive in the registry. Flags
 * and overrides that are global are set back at the end of a test, because later ones would see
 * them.
 */
#include "core/api/enums.h"
#include "core/base/variant.h"
#include "core/runtime/product.h"
#include "core/runtime/settings.h"
#include "vyn/api/interfaces/application_info.h"
#include "vyn/api/interfaces/events.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/application/backup/backup_files.h"
#include "vyn/application/backup/backup_schedule.h"
#include "vyn/application/collections/recent_files.h"
#include "vyn/application/core_entry.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/services/settings.h"

#include <QFile>
#include <gtest/gtest.h>

using zbase::tv_bstr;
using zbase::tv_stdptr;

namespace {

/// Hears when the program may end.
struct QuitListener final : zbase::KFakeUnknown<IKCoreNotify>, zbase::KFakeUnknown<IEventNotify> {
    // The listener lives on the stack, so the counts are made up: Release never reports 0, and
    // nobody takes the object for gone.
    HRESULT QueryInterface(const GUID &, void **) override { return E_NOINTERFACE; }
    uint32_t AddRef() override { return 2; }
    uint32_t Release() override { return 1; }
    int OnCoreNotify(zavNotify *notify) override
    {
        quits += notify->code == NotifyQuit;
        smartDocuments += notify->code == NotifySmartDocument;
        // The notice carries the address of a 16-bit answer, where -1 refuses the file and 0 lets
        // it pass.
        if (notify->code == NotifyNewDocumentPath)
            *reinterpret_cast<int16_t *>(notify->arg) = refusesFiles ? -1 : 0;
        // A nonzero answer lets QueryQuit go on to TryToQuit.
        return 1;
    }
    void objectGone(IKCoreObject *) override { }
    HRESULT Notify(IUnknown *, int32_t event, int32_t, const WCHAR *name, int32_t *answer) override
    {
        // Just the last part of the path is kept, since the folder is the test program's own. The
        // answer becomes 1 for the event in stopped, and the initial -1 stops none of those used
        // here.
        events.append(qMakePair(event, toQString(name).section(QLatin1Char('/'), -1)));
        *answer = event == stopped;
        return S_OK;
    }
    int quits = 0, smartDocuments = 0, stopped = -1;
    bool refusesFiles = false;
    QVector<QPair<int, QString>> events;
};

}

TEST(Application, EndsWhenNothingHoldsIt)
{
    TestProgram program;
    QuitListener listener;
    program.application->RegisterCoreNotify(1, &listener);
    program.application->registerEventSink(&listener);
    KVPresentation *first = program.addPresentation(), *second = program.addPresentation();
    // The lock outlives both presentations: closing them leaves the count of quits at 0, and the
    // release takes the locks from 1 to 0 and sets off the first quit.
    program.application->lockApplication(true, true);
    first->Close(VARIANT_FALSE);
    second->Close(VARIANT_FALSE);
    EXPECT_EQ(listener.quits, 0);
    program.application->lockApplication(false, true);
    EXPECT_EQ(listener.quits, 1);

    listener.stopped = EventBeforeQuit;
    // The stopped event makes QueryQuit return 1 before TryToQuit is reached, so the count stays
    // at 1.
    EXPECT_EQ(program.application->Quit(), S_FALSE);
    EXPECT_EQ(listener.quits, 1);
    listener.stopped = -1;
    EXPECT_EQ(program.application->Quit(), S_OK);
    EXPECT_EQ(listener.quits, 2);
    program.open(program.file("missing.pptx"));
    EXPECT_EQ(listener.quits, 2); // an attempt to open something is no reason to end

    // The two calls of Quit left their events in the list.
    listener.events.clear();
    listener.stopped = EventBeforeOpen;
    program.open(program.file("missing.pptx"));
    EXPECT_EQ(program.result, S_FALSE);
    EXPECT_EQ(listener.events, (QVector<QPair<int, QString>> { { EventBeforeOpen, QStringLiteral("missing.pptx") } }));
    listener.refusesFiles = true;
    program.open(program.file("missing.pptx"));
    EXPECT_EQ(program.result, S_FALSE);
    // The size is still 1 from the attempt before, so a refused file does not even reach
    // EventBeforeOpen.
    EXPECT_EQ(listener.events.size(), 1) << "nothing more is told of it";
    // The listener is destroyed before the program, as it was declared later, so it has to be
    // taken off both lists first.
    program.application->unregisterEventSink(&listener);
    program.application->UnRegisterCoreNotify(1, &listener);
}

TEST(Application, ServesProgramsThatHoldIt)
{
    TestProgram program;
    QuitListener listener;
    program.application->RegisterCoreNotify(1, &listener);
    int view = 0, editsPages = 0;
    EXPECT_EQ(E_FAIL, program.application->getViewModeInfo(&view, &editsPages));
    EXPECT_EQ(1, view);
    // Starts as a pointer that is not null, so that the test can see it being cleared.
    void *target = &view;
    EXPECT_EQ(E_NOINTERFACE, program.application->getAnimationTarget(iidOf<IUnknown>(), &target));
    EXPECT_EQ(nullptr, target);

    // What shows files with it keeps it alive.
    EXPECT_EQ(2, (program.application->addPreviewServerRef(), program.application->addPreviewServerRef()));
    // From 2 to 1 nothing happens. The second release reaches 0, and as no presentation is open,
    // the quit goes through.
    program.application->releasePreviewServerRef();
    EXPECT_EQ(0, listener.quits);
    program.application->releasePreviewServerRef();
    EXPECT_EQ(1, listener.quits);

    std::vector<uint32_t> before, after;
    program.application->collectObjectCounts(&before);
    KVPresentation *presentation = program.addPresentation();
    program.application->collectObjectCounts(&after);
    // The positions are those of the list in collectObjectCounts; a kind added there changes both
    // numbers.
    constexpr size_t Kinds = 22, Slides = 16;
    ASSERT_EQ(Kinds, after.size());
    EXPECT_EQ(before[Slides] + 1, after[Slides]);

    EXPECT_FALSE(program.application->onDeviceQuery());
    // The query has to follow the busy state of a single presentation.
    presentation->EnterBusy();
    EXPECT_TRUE(program.application->onDeviceQuery());
    presentation->LeaveBusy();
    program.application->onDeviceLost();
    program.application->onDeviceReset();

    // Changes told while views stand still come once, at the end.
    program.application->beginUpdate();
    // Two begins need two ends: the notice asked for in between waits while the count goes from 2
    // to 1, and comes once when it reaches 0.
    program.application->beginUpdate();
    program.application->setPendingSmartdocNotify();
    program.application->endUpdate();
    EXPECT_EQ(0, listener.smartDocuments);
    program.application->endUpdate();
    EXPECT_EQ(1, listener.smartDocuments);

    // Unsaved work is what the emergency backup is for, so the presentation is marked as changed
    // first. One backup is then found in the folder, and none once the records are dropped.
    presentation->setSaved(false);
    program.application->workChanged();
    presentation->documentEdited(false);
    program.application->SaveEmergencyBackups();
    const QString folder = program.application->autoRecoverFolder();
    EXPECT_EQ(1, backup::findAll(folder).size());
    program.application->DropEmergencyBackupRecords();
    EXPECT_EQ(0, backup::findAll(folder).size());
    program.application->UnRegisterCoreNotify(1, &listener);
}

TEST(Application, FindsPresentationsForScripts)
{
    TestProgram program;
    KVPresentation *first = program.addPresentation(), *second = program.addPresentation();
    const QString path = program.file("budget.pptx");
    const tv_stdptr<KVPresentation> hold(second);
    ASSERT_EQ(
        second->SaveAs(zbase::tv_bstr(program.file("budget")).get(), KVariant::missing(), 11, oldapi::ZavTriState(0)),
        S_OK);
    // Numbers count from 1, so 0 and 3 find nothing among two presentations, and 2.4 finds the
    // second. Text may be a name or a full path, and its case matters: "budget" is found and
    // "Budget" is not.
    const KVariant keys[] = { 1, 2, 0, 3, 2.4, QStringLiteral("Presentation1"), path, QStringLiteral("budget"),
        QStringLiteral("Budget") };
    KVPresentation *const expected[] = { first, second, nullptr, nullptr, second, first, second, second, nullptr };
    for (size_t i = 0; i < std::size(keys); ++i) {
        tv_stdptr<vynoldapi::_Presentation> found;
        // Finding nothing is S_OK as well, so the pointer has to be compared.
        EXPECT_EQ(program.application->presentations()->Item(keys[i], found.put()), S_OK);
        EXPECT_EQ(found.get(), forScripts(expected[i])) << i;
    }
}

TEST(Application, KeepsWhatTheUserSet)
{
    {
        TestProgram program;
        const QString copy = program.file("copy");
        program.application->settings()->SetValue(Setting::ShowGridLine, 1);
        program.application->settings()->setText(Setting::DefaultFileLocation, QStringLiteral("/talks"));
        // Another run stores something of its own meanwhile.
        _zav_RegSetValueI(RootVyn, u"Application Settings", u"ShowRuler", 1);
        // Ends and starts the core within one process, so what is read below has to come from the
        // registry. The application is asked for anew, since the earlier pointer belongs to the
        // run that ended.
        TVGetCoreGlobalEntry()->Terminate();
        TVGetCoreGlobalEntry()->Initialize();
        IKSettings *settings = KVApplication::getInstance()->settings();
        EXPECT_EQ(settings->number(Setting::ShowGridLine), 1);
        EXPECT_EQ(settings->number(Setting::ShowRuler), 1);
        EXPECT_EQ(settings->text(Setting::DefaultFileLocation), "/talks");
        // An id that the settings do not know is refused.
        EXPECT_EQ(settings->SetValue(0xE0020001, 1), E_INVALIDARG);
    }
}

TEST(Application, BacksUpAsTheEditionAllows)
{
    TestProgram program;
    // The user's choice counts first. With the switch taken away the same 0 is ignored, and
    // without the backup feature nothing can turn backups on.
    program.application->settings()->SetValue(Setting::EnableBackUp, 0);
    EXPECT_FALSE(program.application->isBackupEnabled());
    const QString choice = QStringLiteral("EnableBackupSwitch"), backups = QStringLiteral("feature-1000077");
    zrt::product::overrideValue(choice, QStringLiteral("0"));
    EXPECT_TRUE(program.application->isBackupEnabled()) << "people have no choice";
    zrt::product::overrideValue(backups, QStringLiteral("0"));
    EXPECT_FALSE(program.application->isBackupEnabled());
    zrt::product::overrideValue(choice, {});
    zrt::product::overrideValue(backups, {});
}

TEST(Application, SharesBackupSettingsWithItsSuite)
{
    const QString edition = QStringLiteral("support/DefaultBackupMode");
    zrt::product::overrideValue(edition, QStringLiteral("2"));
    // Set before the program exists, because the shared values are read while its settings are set
    // up.
    KVApplication::setFrameworkHosted(true);
    {
        TestProgram program;
        IKSettings *settings = program.application->settings();
        EXPECT_EQ(IKDisableBackup::TimedBackup, program.application->getBackupMode());
        // The default of 7 shows that the 0 is really stored and the first start is marked as
        // done.
        EXPECT_EQ(0, _zav_RegQueryValueI(RootCommon, u"Backup", u"BackupInitMode", 7));
        // Each change passes through OnSettingChanged to writeBackupSettings, so the suite's key
        // holds the 25 and the new folder without waiting for the end of the program.
        settings->SetValue(Setting::AutoSaveTimeCycle, 25);
        settings->setText(Setting::AutoRecoverFilePath, program.folder.path());
        tv_bstr stored;
        EXPECT_EQ(S_OK, _zav_RegQueryValue(RootCommon, u"Backup", u"AutoRecoverFilePath", stored.put()));
        EXPECT_EQ(program.folder.path(), stored.toQString());
        EXPECT_EQ(25, _zav_RegQueryValueI(RootCommon, u"Backup", u"TimeBackupInterval", 0));
    }
    // The flag is static and would make the programs of later tests share their backups, too.
    KVApplication::setFrameworkHosted(false);
    zrt::product::overrideValue(edition, {});
}

TEST(Application, RecentFiles)
{
    TestProgram program;
    KRecentFiles *recent = program.application->recentFiles();
    const auto paths = [&] {
        QStringList all;
        for (int i = 0; i < int(recent->GetCount()); ++i)
            all.append(recent->fileAt(i)->path());
        return all.join(QLatin1Char(' '));
    };
    // The second "/a" moves to the front instead of appearing twice: "/c /b /a" becomes "/a /c
    // /b".
    for (const char *path : { "/a", "/b", "/c", "/a" })
        recent->add(QLatin1String(path), false);
    EXPECT_EQ(paths(), "/a /c /b");
    // A smaller maximum cuts the oldest entry at once.
    recent->put_Maximum(2);
    EXPECT_EQ(paths(), "/a /c");
    // The file does not exist, so opening fails with a negative result, and the entry leaves the
    // list.
    EXPECT_LT(recent->fileAt(1)->Open(nullptr), 0); // it is gone
    EXPECT_EQ(paths(), "/a");
}
