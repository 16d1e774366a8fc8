#pragma once
// The program's core without windows, for tests. What it hands out tests include themselves where they use it.
#include "core/layer/shell_service.h"
#include "vyn/application/presentation/presentation.h"

#include <QDir>
#include <QTemporaryDir>

#include <functional>

namespace vynoldapi {
struct Hyperlink;
struct Shapes;
}

/// Writes down what the user is told and answers as the test wants.
class TestShell final : public zbase::KNonAddRefReleaseUnknown<IKShellService> {
public:
    HRESULT QueryInterface(const GUID &id, void **out) override;
    HRESULT NewDialog(int, IUnknown *, IUnknown *, IGeneralEvent *, void *, IShellDialog **) override { return E_FAIL; }
    int MessageBoxA(const WCHAR *text, const WCHAR *, uint32_t flags) override;
    int InputBox(int, IROStringsMap *question, IROStringsMap **reply, IUnknown *, void *) override;

    QStringList told;
    int answer = 1; ///< 0: nobody is there
    QString asked; ///< the name that a file dialog proposed, or the file whose password is wanted
    int options = 0; ///< 1: open as read-only
    int kind = 1; ///< the entry that he chooses with the name
    std::function<void()> whenTold; ///< may change his mind
    QString password; ///< that he types when asked for one
    QString chosen; ///< what the user chooses there; empty: he changes his mind
};

class TestProgram {
public:
    TestProgram();
    ~TestProgram();

    /// With a first slide.
    KVPresentation *addPresentation();
    /// Null when it can't be opened; `result` tells why.
    KVPresentation *open(const QString &path);
    KVPresentation *open(const QString &path, const VynOpenArgs &args);
    QString file(const char *name) const { return folder.filePath(QLatin1String(name)); }

    QTemporaryDir folder { QDir::tempPath() + QStringLiteral("/ark-XXXXXX") }; ///< named like that of an archive program: what lies in it came together
    TestShell shell;
    KVApplication *application;
    HRESULT result = S_OK;
};

/// Tests have their home among the temporary files, where all counts as come from others. While this lives, these lie elsewhere.
class HomeOfPeople {
public:
    HomeOfPeople();
    ~HomeOfPeople();
    QTemporaryDir temporaryFiles;

private:
    const QByteArray m_usual;
};

/// What blind people hear in place of its pictures.
QStringList describedInPdf(const QString &path);

/// As scripts see them. Slides count from 1.
zbase::tv_stdptr<vynoldapi::Shapes> shapesOf(KVPresentation *presentation, int slide = 1);
/// Of a new shape on the first slide, whose click leads there.
zbase::tv_stdptr<vynoldapi::Hyperlink> addLinkedShape(KVPresentation *presentation, const QString &address);
/// The new one gets the number. layout: an oldapi::VySlideLayout, the blank one if nothing is said.
void addSlide(KVPresentation *presentation, int number = 1, int layout = 12);
