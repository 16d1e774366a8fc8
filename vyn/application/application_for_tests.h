#pragma once
// The program's core without windows, for tests.
#include "core/app/dialog/answer_map.h"
#include "core/app/dialog/message_box.h"
#include "core/layer/shell_service.h"
#include "core/runtime/settings.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/core_entry.h"
#include "vyn/application/presentation/opening/open.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"

#include <QTemporaryDir>

#include <functional>

/// Writes down what the user is told and answers as the test wants.
class TestShell final : public zbase::KNonAddRefReleaseUnknown<IKShellService> {
public:
    HRESULT QueryInterface(const GUID &id, void **out) override
    {
        *out = id == iidOf<IKShellService>() || id == iidOf<IUnknown>() ? this : nullptr;
        return *out ? S_OK : E_NOINTERFACE;
    }
    HRESULT NewDialog(int, IUnknown *, IUnknown *, IGeneralEvent *, void *, IShellDialog **) override { return E_FAIL; }
    int MessageBoxA(const WCHAR *text, const WCHAR *, uint32_t flags) override
    {
        told.append(toQString(text));
        if (whenTold)
            whenTold();
        return answer ? answer : zMessageBox(nullptr, toQString(text), {}, flags);
    }
    int InputBox(int, IROStringsMap *question, IROStringsMap **reply, IUnknown *, void *) override
    {
        asked = mapValue(question, u"DefaultFileName");
        if (chosen.isEmpty() && password.isEmpty())
            return 2;
        auto *map = new KAnswerMap;
        map->addString(QStringLiteral("Password"), password);
        map->addString(QStringLiteral("FileNames"), chosen);
        map->addString(QStringLiteral("FilterIndex"), QString::number(kind));
        map->addString(QStringLiteral("Options"), QString::number(options));
        *reply = map;
        return 1;
    }

    QStringList told;
    int answer = 1; ///< 0: nobody is there
    QString asked; ///< the name that a file dialog proposed
    int options = 0; ///< 1: open as read-only
    int kind = 1; ///< the entry that he chooses with the name
    std::function<void()> whenTold; ///< may change his mind
    QString password; ///< that he types when asked for one
    QString chosen; ///< what the user chooses there; empty: he changes his mind
};

class TestProgram {
public:
    TestProgram()
    {
        zrt::settings::useFile(folder.filePath(QStringLiteral("settings")));
        TVGetCoreGlobalEntry()->Initialize();
        application = KVApplication::getInstance();
        application->setShellApplication(&shell);
        application->settings()->setText(Setting::AutoRecoverFilePath, folder.path() + QStringLiteral("/backups"));
    }
    ~TestProgram()
    {
        TVGetCoreGlobalEntry()->Terminate();
        zrt::settings::useFile({});
    }

    KVPresentation *addPresentation()
    {
        zbase::tv_stdptr<KVPresentation> made;
        application->NewDocument({}, made.put());
        made->ensureFirstSlide();
        return made.get();
    }
    /// Null when it can't be opened; `result` tells why.
    KVPresentation *open(const QString &path, VynOpenArgs args = {})
    {
        zbase::tv_stdptr<KVPresentation> opened;
        result = application->presentations()->openFile(path, args, opened.put());
        return opened.get();
    }
    QString file(const char *name) const { return folder.filePath(QLatin1String(name)); }

    QTemporaryDir folder;
    TestShell shell;
    KVApplication *application;
    HRESULT result = S_OK;
};
