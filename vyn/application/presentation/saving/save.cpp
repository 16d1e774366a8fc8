/*
 * Gives a presentation its file and its copies: moving the file, writing and mailing copies, and
 * the calls scripts save with. Whatever is saved by request ends in save(), which hands the
 * KSaveRequest to m_saving. Scripts come through SaveAs() or SaveCopyAs() into saveAsWithType(),
 * which settles format, path and fonts before it calls save(). writePresentationFile() needs no
 * request and works with a KPresentationFile instead. Refusals and failures come back as HRESULTs,
 * so callers have to look at the result.
 */
#include "vyn/application/presentation/saving/save.h"

#include "core/app/gallery/preview.h"
#include "core/api/enums.h"
#include "core/base/file_endings.h"
#include "core/base/new_file.h"
#include "core/base/variant.h"
#include "core/runtime/services.h"
#include "vyn/api/interfaces/application.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/collections/recent_files.h"
#include "vyn/application/presentation/permission.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/presentation/saving/presentation_file.h"
#include "vyn/application/presentation/saving/presentation_saving.h"
#include "vyn/application/presentation/serving/server.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/presentation.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>

using zbase::tv_stdptr;

HRESULT KVPresentation::save(KSaveRequest &request)
{
    return m_saving->save(request);
}

// The notification is built anew in each round, because it carries the window it is meant for.
void KVPresentation::tellRenamed()
{
    for (uint32_t i = 0; i < m_windows->GetCount(); ++i) {
        zavNotify notify(NotifyRenamed, m_windows->itemAt(i));
        m_windows->itemAt(i)->FireCoreNotify(&notify);
    }
}

HRESULT KVPresentation::moveFile(const QString &wanted)
{
    const QString path = stdPath(wanted);
    // Comes before hasFile() and fullPath() are asked, so that the checks and the move work with
    // the state it leaves.
    m_saving->settle();
    if (wanted.isEmpty() || !hasFile())
        return E_INVALIDARG;
    if (m_readOnly || KAxVynServer::isServedFile(fullPath())) // the slide that holds it would lose what people write
        return E_FAIL;
    // exists() follows links and says no to one that leads nowhere; isSymLink() keeps such a name
    // from passing as free.
    if (QFileInfo::exists(path) || QFileInfo(path).isSymLink())
        return RenameExists;
    // The lock is let go for the move and taken again however that ends: at the new path, or at
    // the old one when nothing moved.
    const bool wasLocked = m_lock.isHeld();
    m_lock.release();
    const bool moved = renameFile(fullPath(), path);
    if (wasLocked)
        m_lock.acquire(moved ? path : fullPath());
    if (!moved)
        return QFileInfo(path).dir().exists() ? RenameOther : RenameBadName;
    // Has to happen before setFullPath(): the list knows the file by its former name, which
    // fullPath() still gives here.
    tv_stdptr<vynoldapi::RecentFile> former;
    if (SUCCEEDED(application()->recentFiles()->FindPath(zbase::tv_bstr(fullPath()).get(), former.put())) && former)
        former->Delete();
    setFullPath(path);
    m_lock.file().moveTo(path);
    addToRecentFiles();
    tellRenamed();
    return S_OK;
}

// Each step needs the one before. When take() or write() fails, place() is never reached, and the
// facts about the target are gathered only after writing succeeded, so they describe it as it is
// then.
HRESULT writePresentationFile(KVPresentation *presentation, const QString &path, int format, FileRights rights)
{
    KPresentationFile file(path, rights);
    HRESULT hr = file.take(presentation, format);
    if (SUCCEEDED(hr))
        hr = file.write(nullptr);
    return SUCCEEDED(hr) ? file.place(FileFacts::of(path)) : hr;
}

HRESULT KVPresentation::writeCopy(const QString &path, int format)
{
    KSaveRequest request;
    request.copy = request.quiet = true;
    request.path = path;
    // A given format is taken as it is. With 0 the document's own one is used if it can be
    // written, else PPTX.
    request.format = format ? format : canSaveFormat(m_format) ? m_format : int(FormatPptx);
    return save(request);
}

// A file "talk.odp" keeps its name and "talk" becomes "talk.pptx". Without a file a dot proves
// nothing: a presentation called "v1.2" becomes "v1.2.pptx".
QString nameOfCopy(const KVPresentation *presentation)
{
    const QFileInfo file(presentation->fullPath());
    const bool hasEnding = presentation->hasFile() && !file.suffix().isEmpty();
    return hasEnding ? file.fileName() : file.fileName() + QLatin1String(".pptx");
}

HRESULT mailPresentation(KVPresentation *presentation)
{
    WCHAR copy[4096];
    if (!_zav_GetSendMailBackupFullFileName(wstr(nameOfCopy(presentation)), copy, int(std::size(copy))))
        return STG_E_MEDIUMFULL;
    HRESULT hr = presentation->writeCopy(toQString(copy), 0);
    if (SUCCEEDED(hr) && FAILED(zav_SendMail(copy, nullptr, wstr(QFileInfo(toQString(copy)).completeBaseName()))))
        hr = NoMailProgram;
    // After success the copy stays, since the mail program was given only its path.
    if (FAILED(hr))
        dropMailCopy(toQString(copy));
    return hr;
}

// 0 stands for PPTX. Listeners hear of it only when the change crosses between XML formats and
// others, not from one XML format to another.
void KVPresentation::setFormat(int format)
{
    const bool wasXml = isXmlFormat();
    m_format = format ? format : int(FormatPptx);
    if (wasXml != isXmlFormat())
        m_events.FireEvent(PresentationEvent::Format, 0);
}

// ---- For scripts ----

HRESULT KVPresentation::Save()
{
    KSaveRequest request;
    return hasFile() ? save(request) : SaveNeedsName;
}

/// What is no ending of a known kind belongs to the name.
static QString withExtension(const QString &path, int format)
{
    const FileType *type = fileType(format);
    // With PPTX as format, "talk.v2" becomes "talk.v2.pptx", as "v2" is no known kind. A known
    // ending stays even if it doesn't fit the format.
    const bool isWhole = QFileInfo(path).fileName().isEmpty() || formatOfPath(path) != FormatUnknown || endsAsKnownKind(path);
    return type && !isWhole ? path + QLatin1String(type->extension) : path;
}

/// Kinds that scripts may name and nobody here writes: another one under their name could not be opened again.
static bool hasNoWriter(const QString &name)
{
    const QString ending = QFileInfo(name).suffix().toLower();
    const bool isNational = QStringList { "uof", "uop", "uop3", "uopt3", "pic" }.contains(ending);
    return isNational && !canSaveFormat(formatOfPath(name));
}

// SaveAs() and SaveCopyAs() meet here. All refusals come before fonts or settings are touched, so
// a refused call changes nothing.
HRESULT KVPresentation::saveAsWithType(const QString &name, int type, KSaveRequest &request, oldapi::ZavTriState embedFonts)
{
    constexpr auto AsItIs = oldapi::ZavTriState(-2); // mixed
    if (name.isEmpty())
        return E_INVALIDARG;
    if (name.endsWith(QLatin1Char('/')) || name.contains(QChar(0)))
        return STG_E_INVALIDNAME;
    if (hasNoWriter(name))
        return IoNoAcceptor;
    request.format = formatOfScriptNumber(type, name);
    // The user's setting decides only for names without a known ending. A known one that gave no
    // format keeps 0 and has to face canSaveFormat().
    if (!request.format && !endsAsKnownKind(name))
        request.format = formatOfSetting(application()->settings()->number(Setting::SaveFilesAs));
    if (!canSaveFormat(request.format))
        return IoNoAcceptor;
    // Nothing else keeps others out of it.
    if (request.format == FormatVydj && (request.hasPassword ? request.password.isEmpty() : !hasOpenPassword(coreDocument())))
        return IoPasswordNeeded;
    if (type == TypeWithReaders && request.format != FormatVydj && readersOf(coreDocument()).isEmpty())
        return IoPasswordNeeded;
    request.path = withExtension(name, request.format);
    // Remembered because the choice of fonts is put into the document itself for the time of
    // saving.
    const int before = coreDocument()->embedFonts();
    const bool isExport = isExportFormat(request.format);
    if (embedFonts != AsItIs && request.format == FormatOfd)
        application()->settings()->SetValue(Setting::OfdEmbedFont, embedFonts != oldapi::zavFalse);
    else if (embedFonts != AsItIs && !isExport)
        coreDocument()->setEmbedFonts(embedFonts != oldapi::zavFalse);
    const HRESULT hr = save(request);
    // A SaveAs that worked keeps the new choice; a copy or a failure gets the old one back. The
    // document is asked for again, as listeners may close the presentation during save().
    if ((request.copy || FAILED(hr)) && !isExport && coreDocument())
        coreDocument()->setEmbedFonts(before);
    return hr;
}

HRESULT KVPresentation::SaveAs(BSTR fileName, VARIANT password, int32_t fileType, oldapi::ZavTriState embedFonts)
{
    const VariantArg secret(password);
    // From habit, many name the kind second. Any other number would leave a file open that was to be locked.
    if (secret.isNumber() && secret.toLong()) {
        const int32_t type = secret.toLong();
        // A number in place of the password counts as the kind only if no kind was given as well
        // and isScriptNumber() knows it.
        if (fileType != ScriptTypeByName || !isScriptNumber(type))
            return E_INVALIDARG;
        fileType = type;
    }
    KSaveRequest request;
    request.saveAs = true;
    // An empty string is a password too: it makes a file that anybody may open. Without a string
    // the document keeps the password it has.
    request.hasPassword = secret.type() == VT_BSTR;
    request.password = request.hasPassword ? bstrToQString(secret.toBstr()) : QString();
    return saveAsWithType(bstrToQString(fileName), fileType, request, embedFonts);
}

HRESULT KVPresentation::SaveCopyAs(BSTR fileName, VARIANT fileType, oldapi::ZavTriState embedFonts)
{
    KVariant type;
    VariantCopyInd(type.put(), &fileType);
    // A missing argument can't be turned into a number, so the name decides, as it does for 0. The
    // text "11" counts as 11. All this happens to a copy that VariantCopyInd() made, also of
    // variants passed by reference.
    const bool isGiven = SUCCEEDED(VariantChangeType(&type, &type, 0, VT_I4)) && type.lVal;
    KSaveRequest request;
    request.copy = request.quiet = request.isOwn = true;
    return saveAsWithType(bstrToQString(fileName), isGiven ? type.lVal : ScriptTypeByName, request, embedFonts);
}
