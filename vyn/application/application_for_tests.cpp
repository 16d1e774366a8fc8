/*
 * Runs the application core for tests, with a shell that writes down messages and gives prepared
 * answers instead of asking people. TestProgram sends settings and backups to a temporary folder,
 * starts the core and hands its shell to the application; its destructor takes this down again.
 * The free functions go through the script interfaces to reach slides, shapes and links, or read a
 * finished PDF. They don't check the steps in between, so a test must have its presentation and
 * slide ready first.
 */
#include "vyn/application/application_for_tests.h"

#include "core/api/enums.h"
#include "core/app/dialog/answer_map.h"
#include "core/app/dialog/message_box.h"
#include "core/base/files_beside.h"
#include "core/base/variant.h"
#include "core/runtime/file_program.h"
#include "core/runtime/settings.h"
#include "vyn/api/interfaces/links.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/application/application.h"
#include "vyn/application/core_entry.h"
#include "vyn/application/presentation/opening/open.h"
#include "vyn/application/presentation/presentations.h"

#define POINTERHOLDER_TRANSITION 4
#include <qpdf/QPDF.hh>

// No reference is counted here: the shell is a member of TestProgram and lives as long as that
// does.
HRESULT TestShell::QueryInterface(const GUID &id, void **out)
{
    *out = id == iidOf<IKShellService>() || id == iidOf<IUnknown>() ? this : nullptr;
    return *out ? S_OK : E_NOINTERFACE;
}

int TestShell::MessageBoxA(const WCHAR *text, const WCHAR *, uint32_t flags)
{
    told.append(toQString(text));
    // This runs before the answer is read, so the callback can still change it for this very
    // message.
    if (whenTold)
        whenTold();
    // With answer at 0 the question goes on to zMessageBox, which has its own way to answer.
    return answer ? answer : zMessageBox(nullptr, toQString(text), {}, flags);
}

int TestShell::InputBox(int, IROStringsMap *question, IROStringsMap **reply, IUnknown *, void *)
{
    asked = mapValue(question, u"DefaultFileName") + mapValue(question, u"PathFileName");
    // With neither a file nor a password prepared, the dialog counts as cancelled: 2 is returned
    // and the reply isn't set.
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

HomeOfPeople::HomeOfPeople()
    : m_usual(qgetenv("TMPDIR"))
{
    // This must come before TMPDIR changes, or the test's own folder would be remembered as usual.
    cameAlong({}, {}); // remembers the usual folders
    qputenv("TMPDIR", QFile::encodeName(temporaryFiles.path()));
}

// A null value means that TMPDIR wasn't set at all. It is then removed again, as an empty variable
// is not the same as none.
HomeOfPeople::~HomeOfPeople() { m_usual.isNull() ? qunsetenv("TMPDIR") : qputenv("TMPDIR", m_usual); }

TestProgram::TestProgram()
{
    // The settings file is changed before the core starts, so that the start already works with
    // the test's own settings. The destructor goes the other way and switches back after
    // Terminate().
    zrt::settings::useFile(folder.filePath(QStringLiteral("settings")));
    TVGetCoreGlobalEntry()->Initialize();
    application = KVApplication::getInstance();
    application->setShellApplication(&shell);
    application->settings()->setText(Setting::AutoRecoverFilePath, folder.path() + QStringLiteral("/backups"));
    openInItsProgram = [](const QString &) { return false; }; // no test starts the browser of whoever runs it
}

TestProgram::~TestProgram()
{
    prepareTestAnswers({}); // the next test would get what this one didn't need
    TVGetCoreGlobalEntry()->Terminate();
    zrt::settings::useFile({});
}

KVPresentation *TestProgram::addPresentation()
{
    zbase::tv_stdptr<KVPresentation> made;
    application->NewDocument({}, made.put());
    made->ensureFirstSlide();
    // The pointer carries no reference for the caller. The presentation lives on through the
    // application's collection, so don't use it after it has been closed.
    return made.get();
}

QStringList describedInPdf(const QString &path)
{
    QPDF pdf;
    pdf.processFile(path.toLocal8Bit().constData());
    QStringList told;
    for (QPDFObjectHandle part : pdf.getAllObjects()) {
        // Entries come in the order of the PDF's objects, which needn't be that of the pages.
        // Objects without /Alt are passed over.
        if (part.isDictionary() && part.hasKey("/Alt"))
            told.append(QString::fromStdString(part.getKey("/Alt").getUTF8Value()));
    }
    return told;
}

KVPresentation *TestProgram::open(const QString &path)
{
    return open(path, {});
}

KVPresentation *TestProgram::open(const QString &path, const VynOpenArgs &args)
{
    zbase::tv_stdptr<KVPresentation> opened;
    // The outcome stays in result, which the next open() overwrites.
    result = application->presentations()->openFile(path, args, opened.put());
    return opened.get();
}

zbase::tv_stdptr<vynoldapi::Shapes> shapesOf(KVPresentation *presentation, int slide)
{
    zbase::tv_stdptr<vynoldapi::Slides> slides;
    zbase::tv_stdptr<vynoldapi::_Slide> found;
    zbase::tv_stdptr<vynoldapi::Shapes> shapes;
    forScripts(presentation)->get_Slides(slides.put());
    slides->Item(KVariant(slide), found.put());
    found->get_Shapes(shapes.put());
    return shapes;
}

zbase::tv_stdptr<vynoldapi::Hyperlink> addLinkedShape(KVPresentation *presentation, const QString &address)
{
    constexpr int Click = 1;
    zbase::tv_stdptr<vynoldapi::Shape> shape;
    zbase::tv_stdptr<vynoldapi::ActionSettings> actions;
    zbase::tv_stdptr<vynoldapi::ActionSetting> click;
    zbase::tv_stdptr<vynoldapi::Hyperlink> link;
    // The shape goes on slide 1, the default of shapesOf(), so that slide must exist.
    // addPresentation() sees to it.
    shapesOf(presentation)->AddShape(oldapi::ZavAutoShapeType(1), 10, 10, 50, 50, shape.put());
    shape->get_ActionSettings(actions.put());
    actions->Item(Click, click.put());
    click->get_Hyperlink(link.put());
    link->put_Address(zbase::tv_bstr(address).get());
    return link;
}

void addSlide(KVPresentation *presentation, int number, int layout)
{
    zbase::tv_stdptr<vynoldapi::Slides> slides;
    forScripts(presentation)->get_Slides(slides.put());
    slides->Add(number, oldapi::VySlideLayout(layout), nullptr);
}
