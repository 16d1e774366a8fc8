#include "vyn/application/presentation/saving/save.h"

#include "core/app/gallery/preview.h"
#include "core/api/enums.h"
#include "core/base/variant.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/presentation/saving/export_as.h"
#include "vyn/application/presentation/saving/presentation_file.h"
#include "vyn/application/presentation/saving/presentation_saving.h"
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
    m_saving->settle();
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

HRESULT writePresentationFile(KVPresentation *presentation, const QString &path, int format, FileRights rights)
{
    KPresentationFile file(path, rights);
    HRESULT hr = file.take(presentation, format);
    if (SUCCEEDED(hr))
        hr = file.write(nullptr);
    return SUCCEEDED(hr) ? file.place() : hr;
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

constexpr int ByName = 11; ///< the type of scripts that leaves it to the file's ending

static int formatFor(const QString &path, int scriptType)
{
    const int byName = formatOfPath(path);
    return scriptType != ByName ? int(formatOfScriptNumber(scriptType)) : byName ? byName : int(FormatPptx);
}

HRESULT KVPresentation::SaveAs(BSTR fileName, VARIANT password, int32_t fileType, oldapi::ZavTriState embedFonts)
{
    const QString path = bstrToQString(fileName);
    if (path.isEmpty())
        return E_INVALIDARG;
    if (isUnwrittenType(path, fileType))
        return IoNoAcceptor;
    const int format = formatFor(path, fileType);
    if (const HRESULT exported = exportAs(this, withExtension(path, format), format); exported != NotHandled)
        return exported;
    KVariant secret;
    VariantCopyInd(secret.put(), &password);
    KSaveRequest request;
    request.saveAs = true;
    request.format = format;
    request.path = withExtension(path, request.format);
    request.hasPassword = secret.vt == VT_BSTR;
    request.password = request.hasPassword ? secret.toQString() : QString();
    if (embedFonts != oldapi::ZavTriState(-2)) // mixed: as it was
        coreDocument()->setEmbedFonts(embedFonts != oldapi::zavFalse);
    return save(request);
}

HRESULT KVPresentation::SaveCopyAs(BSTR fileName, VARIANT fileType, oldapi::ZavTriState embedFonts)
{
    const QString path = bstrToQString(fileName);
    if (path.isEmpty())
        return E_INVALIDARG;
    KVariant type;
    VariantCopyInd(type.put(), &fileType);
    const bool given = SUCCEEDED(VariantChangeType(&type, &type, 0, VT_I4)) && type.lVal;
    const int scriptType = given ? type.lVal : ByName;
    if (isUnwrittenType(path, scriptType))
        return IoNoAcceptor;
    const int format = formatFor(path, scriptType);
    const QString target = stdPath(withExtension(path, format));
    if (path.endsWith(QLatin1Char('/')))
        return E_INVALIDARG;
    if (const HRESULT exported = exportAs(this, target, format); exported != NotHandled)
        return exported;
    if (const HRESULT taken = m_saving->mayWrite(target); FAILED(taken))
        return taken;
    const int before = coreDocument()->embedFonts();
    if (embedFonts != oldapi::ZavTriState(-2))
        coreDocument()->setEmbedFonts(embedFonts != oldapi::zavFalse);
    const HRESULT hr = writeCopy(target, format);
    coreDocument()->setEmbedFonts(before);
    return hr;
}
