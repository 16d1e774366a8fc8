#include "vyn/application/presentation/file_dialogs.h"

#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/base/parameters.h"
#include "core/layer/shell_service.h"
#include "core/markup/document_passwords.h"
#include "core/markup/filter_service.h"
#include "core/runtime/dirs.h"
#include "core/runtime/texts.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/output/output.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/presentation/saving/export_as.h"
#include "vyn/application/presentation/saving/presentation_saving.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/view/printing/print_page_layout.h"

#include <QCoreApplication>
#include <QFileInfo>

using zbase::tv_stdptr;

static QString text(const char *source)
{
    return QCoreApplication::translate("vyn_vyncore", source);
}

/// "Presentation|*.pptx|Template|*.potx"
static QString saveFilter(const std::vector<const FileType *> &types)
{
    QStringList entries;
    for (const FileType *type : types)
        entries << text(type->description) << QLatin1Char('*') + QLatin1String(type->extension);
    return entries.join(QLatin1Char('|'));
}

static std::vector<const FileType *> savedTypes()
{
    std::vector<const FileType *> types;
    for (const FileType &type : fileTypes()) {
        if (type.directions & FilterSave)
            types.push_back(&type);
    }
    return types;
}

QString fileNameFromTitle(QString title)
{
    static const QString ends = QStringLiteral("\r\n\v\f~`@#$%^&-_=+'—([{·‘“〈《「『【〔〖（．［｛￡￥!),.:;?]}¨ˇˉ―‖’”…∶、。〃々〉》」』】〕〗"
                                               "！＂＇），：；？］｀｜｝～￠\\/*\"<>|");
    constexpr int Longest = 100;
    title.remove(QLatin1Char('\t')).remove(QChar(0x3000));
    QString phrase;
    for (const QChar c : title + QLatin1Char('.')) {
        if (!ends.contains(c) && c.isPrint())
            phrase += c;
        else if (const QString name = phrase.trimmed(); name.isEmpty())
            phrase.clear();
        else
            return name.left(Longest).trimmed();
    }
    return {};
}

/// What people would type: the title of the talk.
static QString proposedName(KVPresentation *presentation)
{
    if (presentation->hasFile())
        return QFileInfo(presentation->fullPath()).completeBaseName();
    int slides = 0;
    presentation->coreDocument()->slides()->getCount(&slides);
    const QString name
        = slides ? fileNameFromTitle(slideTitleText(presentation->coreDocument()->slides()->item(0))) : QString();
    return name.isEmpty() ? presentation->fullPath() : name;
}

static const NamedText MacrosGetLost { "vyn_vyncore",
    "The following features cannot be saved in macro-free presentations:\n · VB project\nTo save a file with these "
    "features, click No, and then choose a macro-enabled file type in the File Type list.\nTo continue saving as a "
    "macro-free presentation, click Yes.\n",
    "VY_SAVEMACROWARNING_JSDISABLED" };

/// The user may still choose a kind of file that keeps them.
static bool mayLoseMacros(KVPresentation *presentation, int format)
{
    const bool loses = format == FormatPptx || format == FormatPotx || format == FormatPpsx;
    return !loses || !presentation->coreDocument()->hasVbaProject()
        || presentation->application()->showMessage(MacrosGetLost.text(), BoxYesNo | BoxInformation) == AnswerYes;
}

/// Anybody can read a web page.
static bool mayLosePassword(KVPresentation *presentation)
{
    static const NamedText head { "vyn_vyncore",
        "The following features of your presentation are not going to be saved in HTML format:\n\n", "VY_SAVE_HTML_WARNING_1" };
    static const NamedText encryption { "vyn_vyncore", " · File Encryption\n", "VY_SAVE_HTML_WARNING_PASSWORD" };
    static const NamedText question { "vyn_vyncore", "\n Do you continue to save it as HTML format?", "VY_SAVE_HTML_WARNING_2" };
    tv_stdptr<IUnknown> holder;
    presentation->coreDocument()->getCryptDocument(holder.put());
    const auto passwords = holder.query<IKDocumentPasswords>();
    return !passwords || passwords->openPassword().isEmpty()
        || presentation->application()->showMessage(
               head.text() + encryption.text() + question.text(), BoxYesNo | BoxInformation)
        == AnswerYes;
}

/// Every slide as a picture of its own, or the one that is shown. False when the user changed his mind.
static bool askForSlides(KVPresentation *presentation, int *onlySlide)
{
    const int current = printJobOfWindow(presentation).choice.current;
    int count = 0;
    presentation->coreDocument()->slides()->getCount(&count);
    if (current < 0 || count < 2)
        return true;
    const int answer = presentation->application()->showMessage(
        QCoreApplication::translate("vyn_vyncore",
            "Do you want to export every slide in the presentation or only the current slide?\n"
            "Choose Yes for every slide, No for the current slide only."),
        BoxYesNoCancel | BoxQuestion);
    if (answer == AnswerNo)
        *onlySlide = current;
    return answer == AnswerYes || answer == AnswerNo;
}

namespace {
struct Target {
    QString path; ///< empty: the user chose none
    int format = 0;
};
}

static Target askForTarget(KVPresentation *presentation, IKShellService *shell)
{
    std::vector<const FileType *> types = savedTypes();
    const auto current = std::find_if(
        types.begin(), types.end(), [=](const FileType *type) { return type->format == presentation->format(); });
    const int index = current == types.end() ? 0 : int(current - types.begin());
    KROStringsMapImpl parameters;
    parameters.addString(QStringLiteral("Title"), text("Save As"));
    parameters.addString(QStringLiteral("InitialDir"),
        presentation->hasFile() ? QFileInfo(presentation->fullPath()).path()
                                : presentation->application()->settings()->text(Setting::DefaultFileLocation));
    parameters.addString(QStringLiteral("DefaultFileName"), proposedName(presentation));
    parameters.addString(QStringLiteral("Filter"), saveFilter(types));
    parameters.addString(QStringLiteral("FilterIndex"), QString::number(index + 1));
    tv_stdptr<IROStringsMap> answer;
    if (shell->InputBox(SaveFileBox, &parameters, answer.put()) != InputChosen || !answer)
        return {};
    const size_t chosen = size_t(mapValue(answer.get(), u"FilterIndex").toInt() - 1);
    return { mapValue(answer.get(), u"FileNames"),
        chosen < types.size() ? int(types[chosen]->format) : int(FormatUnknown) };
}

static HRESULT save(KVPresentation *presentation, KSaveRequest &request, SaveWay way)
{
    const HRESULT begun = presentation->saving().start(request);
    return FAILED(begun) || way == SaveWay::GoesOn ? begun : presentation->saving().wait();
}

HRESULT saveAsByUser(KVPresentation *presentation, SaveWay way)
{
    const auto shell = presentation->application()->shellService();
    if (!shell)
        return E_FAIL;
    Target target;
    do {
        target = askForTarget(presentation, shell.get());
        if (target.path.isEmpty())
            return S_FALSE;
    } while (!mayLoseMacros(presentation, target.format));
    if (target.format == FormatPdf) {
        if (!mayFixPages(presentation))
            return S_FALSE;
        PdfRequest request;
        request.path = target.path;
        request.asSlides = true;
        tv_stdptr<IShellDialog> progress;
        HRESULT hr = shell->NewDialog(PdfProgressDialog, static_cast<IKPresentationInfo *>(presentation), nullptr,
            nullptr, &request, progress.put());
        if (SUCCEEDED(hr))
            progress->ShowModal();
        else if (FAILED(hr = exportPdf(presentation, request)))
            presentation->application()->showMessage(exportFailureText(target.path, hr), BoxWarning);
        // The presentation itself is not saved by that.
        return FAILED(hr) ? hr : S_FALSE;
    }
    if (isExportFormat(target.format)) {
        int onlySlide = -1;
        if (fileType(target.format)->way == FileWay::Pictures && !askForSlides(presentation, &onlySlide))
            return S_FALSE;
        if (fileType(target.format)->way == FileWay::Module && !mayLosePassword(presentation))
            return S_FALSE;
        const HRESULT hr = exportAs(presentation, target.path, target.format, onlySlide);
        if (FAILED(hr))
            presentation->application()->showMessage(exportFailureText(target.path, hr), BoxWarning);
        return FAILED(hr) ? hr : S_FALSE;
    }
    KSaveRequest request;
    request.saveAs = true;
    request.path = target.path;
    request.format = target.format;
    return save(presentation, request, way);
}

HRESULT saveByUser(KVPresentation *presentation, SaveWay way)
{
    const bool canReplace
        = presentation->hasFile() && !presentation->IsReadOnly() && canSaveFormat(presentation->format())
        && !isExportFormat(presentation->format());
    if (presentation->hasFile() && presentation->IsReadOnly()) {
        const QString why = QCoreApplication::translate("KxApplication",
            "%1 is read-only.  If you want to save a copy,  Click OK,  then give a new name for this file in the Save As dialog "
            "box.");
        presentation->application()->showMessage(why.arg(QFileInfo(presentation->fullPath()).fileName()), BoxWarning);
    }
    KSaveRequest request;
    const HRESULT saved = canReplace ? save(presentation, request, way) : S_OK;
    return canReplace && !request.wantsOtherName ? saved : saveAsByUser(presentation, way);
}

/// What the user picks; empty for nothing.
static QStringList chooseFiles(
    KVApplication *application, const QString &title, const QString &folder, const QString &kind, const QString &patterns, int options)
{
    const auto shell = application->shellService();
    KROStringsMapImpl parameters;
    parameters.addString(QStringLiteral("Title"), title);
    parameters.addString(QStringLiteral("InitialDir"), folder);
    parameters.addString(QStringLiteral("Filter"),
        QStringList { kind, patterns, text("All files"), QStringLiteral("*.*") }.join(QLatin1Char('|')));
    parameters.addString(QStringLiteral("Options"), QString::number(options));
    tv_stdptr<IROStringsMap> answer;
    if (!shell || shell->InputBox(OpenFileBox, &parameters, answer.put()) != InputChosen || !answer)
        return {};
    const QString chosen = mapValue(answer.get(), u"FileNames");
    // A name may hold what stands between several.
    return QFileInfo::exists(chosen) ? QStringList(chosen) : chosen.split(QLatin1Char(';'), Qt::SkipEmptyParts);
}

static QString lastFolder(KVApplication *application)
{
    const QString last = application->settings()->text(Setting::LastOpenFilePath);
    return QFileInfo(last).isDir() ? last : application->settings()->text(Setting::DefaultFileLocation);
}

HRESULT openByUser(KVApplication *application)
{
    constexpr int SeveralFiles = 0x200;
    const QStringList paths = chooseFiles(application, text("Open"), lastFolder(application), text("Presentations"),
        openPatterns().join(QLatin1Char(';')), SeveralFiles);
    for (const QString &path : paths) {
        application->settings()->setText(Setting::LastOpenFilePath, QFileInfo(path).path());
        application->presentations()->startOpening(path, {});
    }
    return paths.isEmpty() ? S_FALSE : S_OK;
}

HRESULT newByUser(KVApplication *application, NewFrom source)
{
    const bool isTemplate = source == NewFrom::Template;
    const QStringList paths = chooseFiles(application, text("New from File"), isTemplate ? zrt::dirs::templates() : lastFolder(application),
        isTemplate ? text("Templates") : text("Presentations"),
        isTemplate ? QStringLiteral("*.potx;*.potm;*.thmx;*.pot") : openPatterns().join(QLatin1Char(';')), 0);
    VynOpenArgs args;
    args.untitled = true;
    args.addToRecentFiles = false;
    if (paths.isEmpty())
        return S_FALSE;
    application->presentations()->startOpening(paths.first(), args);
    return S_OK;
}
