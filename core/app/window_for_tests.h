#pragma once
// A main window with commands of its own and a core that writes down what it is asked.
#include "core/app/application/application.h"
#include "core/app/command/commands.h"
#include "core/app/command/legacy_command.h"
#include "core/app/window/main_window.h"
#include "core/app/window/sub_window.h"

#include <QTemporaryDir>

#include <vector>

/// Answers state questions from a table; everything else with "yes".
class RecordingTarget : public zbase::KFakeUnknown<IActionTarget> {
public:
    std::vector<uint32_t> asked; ///< question in the high half, command in the low one
    std::vector<uint32_t> run;
    QHash<uint32_t, ZVALUE> answers;
    IDataPump *arguments = nullptr;

    HRESULT Get(const GUID *, ULONG code, void *, void *out) override
    {
        asked.push_back(uint32_t(code));
        if (!out)
            return S_OK;
        ZVALUE &answer = *static_cast<ZVALUE *>(out);
        if (answers.contains(uint32_t(code)))
            answer = answers.value(uint32_t(code));
        else if ((code >> 16) == StateEnabled || (code >> 16) == StateVisible)
            answer = 1;
        return S_OK;
    }
    HRESULT Exec(const GUID *, ULONG id, OLECMDEXECOPT, IDataPump *pump) override
    {
        run.push_back(uint32_t(id));
        arguments = pump;
        return S_OK;
    }
};

/// Current as long as it lives.
class TestWindow : public KxMainWindow {
public:
    RecordingTarget target;

    /// The description as text; files it includes lie in folder().
    explicit TestWindow(const QString &description = QString())
        : KxMainWindow(KxApplication::instance(), nullptr)
    {
        auto *area = new KMdiArea(this);
        area->init();
        InitMdiArea(area);
        Set_ActionTarget(&target);
        if (!description.isEmpty())
            write(QStringLiteral("main.zui"), description);
        KxApplication::instance()->addMainWindow(this);
    }
    ~TestWindow() override { Set_ActionTarget(nullptr); }

    QString folder() { return files().path(); }
    void write(const QString &name, const QString &text)
    {
        QFile file(files().filePath(name));
        file.open(QIODevice::WriteOnly);
        file.write(text.toUtf8());
        m_path = files().filePath(QStringLiteral("main.zui"));
    }
    bool ribbonDescriptionFile(QString &path) override
    {
        path = m_path;
        return !m_path.isEmpty();
    }

private:
    // One folder for each window: descriptions are kept by path.
    QTemporaryDir &files()
    {
        if (!m_files)
            m_files = std::make_unique<QTemporaryDir>();
        return *m_files;
    }
    std::unique_ptr<QTemporaryDir> m_files;
    QString m_path;
};
