#include "vyn/application/presentation/saving/save.h"

#include "core/app/gallery/preview.h"
#include "core/api/enums.h"
#include "core/app/dialog/message_box.h"
#include "core/base/variant.h"
#include "core/markup/document_passwords.h"
#include "core/runtime/exec_guard.h"
#include "core/runtime/log.h"
#include "core/runtime/texts.h"
#include "vyn/application/application.h"
#include "vyn/application/backup/backup_files.h"
#include "vyn/application/presentation/document_properties.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/presentation/saving/export_as.h"
#include "vyn/application/presentation/saving/preview.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/presentation.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>

using zbase::tv_stdptr;

namespace {

const NamedText GeneralFailure { "vyn_vynuil",
    "Failed to save. Please try one of the following: \n•[Undo] the previous operations, then [Save] again.\n•Please "
    "copy "
    "the contents and paste them into a new file.\n•Give up the changes to this file.",
    "VySAVEFILEFAIL" };

/// What happened, and that nothing is lost yet.
QString failureText(HRESULT why, const QString &path)
{
    const char *reason = nullptr;
    switch (why) {
    case STG_E_MEDIUMFULL:
        reason =
            QT_TRANSLATE_NOOP("vyn_vynuil", "“%1” can't be saved: the disk is full. Make room, or save it elsewhere.");
        break;
    case STG_E_ACCESSDENIED:
        reason = QT_TRANSLATE_NOOP("vyn_vynuil", "“%1” can't be saved: you may not write there. Save it elsewhere.");
        break;
    case STG_E_PATHNOTFOUND:
        reason = QT_TRANSLATE_NOOP("vyn_vynuil", "“%1” can't be saved: its folder is gone. Save it elsewhere.");
        break;
    case RenameInUse:
        reason = QT_TRANSLATE_NOOP("vyn_vynuil", "“%1” can't be replaced: it is open elsewhere. Choose another name.");
        break;
    default:
        return GeneralFailure.text();
    }
    return QCoreApplication::translate("vyn_vynuil", reason).arg(QFileInfo(path).fileName());
}

/// Operations that are open when the program crashes are known to its next run.
class SaveOperation {
public:
    SaveOperation() { KExceptExitOpChecker::getInstance()->EnterOp(Save, nullptr, nullptr); }
    ~SaveOperation() { KExceptExitOpChecker::getInstance()->LeaveOp(Save, nullptr); }
    SaveOperation(const SaveOperation &) = delete;

private:
    enum { Save = 34 };
};

void setOpenPassword(IPresentation *presentation, const QString &password)
{
    tv_stdptr<IUnknown> object;
    presentation->getCryptDocument(object.put());
    if (const auto passwords = object.query<IKDocumentPasswords>())
        passwords->setOpenPassword(password);
}

}

/// Nobody else works with that file, and this document may change it.
HRESULT KVPresentation::mayWrite(const QString &path) const
{
    const KVPresentation *other = application()->presentations()->findByPath(path);
    const bool isTaken = other ? other != this : QFileInfo(path).isWritable() && !_XFileCanLockForRW(wstr(path));
    return isTaken ? RenameInUse : other == this && m_readOnly ? STG_E_ACCESSDENIED : S_OK;
}

/// Asks whoever can answer. What is replaced is kept beside the originals.
HRESULT KVPresentation::replaceWorkOfOthers(const QString &path)
{
    const QString question = QCoreApplication::translate("vyn_vynuil",
        "“%1” was changed by another program after you opened it. Do you want to replace it with your version?\n"
        "Choose No to keep it, and save yours under another name.");
    if (application()->showMessage(question.arg(QFileInfo(path).fileName()), BoxYesNo | BoxWarning) == AnswerNo)
        return SaveCancelled;
    backup::keepOriginal(application()->autoRecoverFolder(), path);
    return S_OK;
}

HRESULT KVPresentation::save(KSaveRequest &request)
{
    KTransPreview::endCurrent();
    const SaveOperation running;
    const tv_stdptr<KVPresentation> held(this); // listeners may close it
    const QString path = request.path.isEmpty() ? fullPath() : stdPath(request.path);
    if (!path.contains(QLatin1Char('/')) || QFileInfo(path).fileName().isEmpty())
        return E_INVALIDARG;
    if (!application()->fireEvent(static_cast<vynoldapi::_Presentation *>(this), EventBeforeSave, 0, path))
        return E_FAIL;
    zavSaveNotify before(NotifyBeforeSave, this, &request, nullptr);
    if (!m_model)
        return E_FAIL;
    if (!FireCoreNotify(&before))
        return before.result;
    if (!m_model)
        return E_FAIL;

    if (!request.format)
        request.format = request.saveAs && formatOfPath(path) ? formatOfPath(path) : format();
    HRESULT hr = mayWrite(path);
    if (SUCCEEDED(hr) && m_lock.isChangedByOthers(path))
        hr = replaceWorkOfOthers(path);
    request.wantsOtherName = hr == SaveCancelled;
    if (SUCCEEDED(hr)) {
        stampIntegrityCheckValue(properties(CustomProperties), StampSaved);
        updatePropertiesForSave(properties(BuiltinProperties), m_model.get());
        updatePreview(m_model.get());
        if (request.hasPassword)
            setOpenPassword(m_model.get(), request.password);
        m_undo.StartCacheTrans(IKTextTransactionTool::PlainCacheId, nullptr, nullptr);
        m_undo.EndCacheTrans();
        if (!std::exchange(m_originalKept, true) && application()->settings()->number(Setting::GenBackupFile)
            && QFileInfo::exists(path))
            backup::keepOriginal(application()->autoRecoverFolder(), path);
        hr = writePresentationFile(this, path, request.format);
    }
    _zav_CollectIOErrorData(hr, 0, wstr(path), "vyn", "save");
    KxLogger::writeOperation(this, request.saveAs ? QStringLiteral("saveasFile") : QStringLiteral("saveFile"), true);
    if (FAILED(hr)) {
        if (!request.quiet && hr != SaveCancelled && hr != IoStoppedByUser)
            application()->showMessage(failureText(hr, path), BoxWarning);
        return hr;
    }

    setFormat(request.format);
    if (request.saveAs) {
        setFullPath(path);
        m_readOnly = false;
        m_openedFromFile = true;
        m_lock.acquire(path);
    }
    m_replaceable = false;
    m_lock.remember(path);
    m_autoSave.removeBackup();
    m_autoSave.MarkAutoSaved();
    setSaved(true);
    if (request.addToRecentFiles)
        addToRecentFiles();
    zavSaveNotify after(NotifyAfterSave, this, &request, nullptr);
    FireCoreNotify(&after);
    if (m_model)
        application()->fireEvent(static_cast<vynoldapi::_Presentation *>(this), EventAfterSave, 0, path);
    if (m_model && request.saveAs)
        tellRenamed();
    return S_OK;
}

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
    if (wanted.isEmpty() || !hasFile())
        return E_INVALIDARG;
    if (m_readOnly)
        return E_FAIL;
    if (QFileInfo::exists(path))
        return RenameExists;
    const bool wasLocked = m_lock.isHeld();
    m_lock.release();
    const bool moved = QFile::rename(fullPath(), path);
    if (wasLocked)
        m_lock.acquire(moved ? path : fullPath());
    if (!moved)
        return QFileInfo(path).dir().exists() ? RenameOther : RenameBadName;
    setFullPath(path);
    m_lock.remember(path);
    addToRecentFiles();
    tellRenamed();
    return S_OK;
}

HRESULT KVPresentation::writeCopy(const QString &path, int format)
{
    KTransPreview::endCurrent();
    return writePresentationFile(this, path, format);
}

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
    return save(request);
}

/// Names without an extension get the one of the format.
static QString withExtension(const QString &path, int format)
{
    const FileType *type = fileType(format);
    const QFileInfo file(path);
    return type && !file.fileName().isEmpty() && file.suffix().isEmpty() ? path + QLatin1String(type->extension) : path;
}

static int formatFor(const QString &path, int scriptType)
{
    constexpr int ByName = 11;
    const int byName = formatOfPath(path);
    return scriptType != ByName ? int(formatOfScriptNumber(scriptType)) : byName ? byName : int(FormatPptx);
}

HRESULT KVPresentation::SaveAs(BSTR fileName, VARIANT password, int32_t fileType, oldapi::ZavTriState embedFonts)
{
    const QString path = bstrToQString(fileName);
    if (path.isEmpty())
        return E_INVALIDARG;
    if (const HRESULT exported = exportAs(this, path, fileType); exported != NotHandled)
        return exported;
    KVariant secret;
    VariantCopyInd(secret.put(), &password);
    KSaveRequest request;
    request.saveAs = true;
    request.format = formatFor(path, fileType);
    request.path = withExtension(path, request.format);
    request.hasPassword = secret.vt == VT_BSTR;
    request.password = request.hasPassword ? secret.toQString() : QString();
    if (embedFonts != oldapi::ZavTriState(-2)) // mixed: as it was
        coreDocument()->setEmbedFonts(embedFonts != oldapi::zavFalse);
    return save(request);
}

HRESULT KVPresentation::SaveCopyAs(BSTR fileName, VARIANT fileType, oldapi::ZavTriState embedFonts)
{
    constexpr int ByName = 11;
    const QString path = bstrToQString(fileName);
    if (path.isEmpty())
        return E_INVALIDARG;
    KVariant type;
    VariantCopyInd(type.put(), &fileType);
    const bool given = SUCCEEDED(VariantChangeType(&type, &type, 0, VT_I4)) && type.lVal;
    if (const HRESULT exported = exportAs(this, path, given ? type.lVal : ByName); exported != NotHandled)
        return exported;
    const int format = formatFor(path, given ? type.lVal : ByName);
    const QString target = stdPath(withExtension(path, format));
    if (path.endsWith(QLatin1Char('/')))
        return E_INVALIDARG;
    if (const HRESULT taken = mayWrite(target); FAILED(taken))
        return taken;
    const int before = coreDocument()->embedFonts();
    if (embedFonts != oldapi::ZavTriState(-2))
        coreDocument()->setEmbedFonts(embedFonts != oldapi::zavFalse);
    const HRESULT hr = writeCopy(target, format);
    coreDocument()->setEmbedFonts(before);
    return hr;
}
