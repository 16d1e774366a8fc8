// Files that new presentations are made from.
#include "core/base/parameters.h"
#include "core/runtime/dirs.h"
#include "core/store/transaction.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/document_properties.h"
#include "vyn/application/presentation/opening/open.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"

#include <QDir>

using zbase::tv_stdptr;

HRESULT KVApplication::getTemplateFolders(IROStrings **out)
{
    // The list is shared by all calls: the next one empties and refills it, also for whoever still
    // holds the pointer. Callers read what they need before anyone asks again.
    static KROStringsImpl folders;
    if (!out)
        return E_INVALIDARG;
    folders.clear();
    // The folders inside each root are listed, not the roots. A root that does not exist adds
    // none.
    for (const QString &root : zrt::i18n::getFilePaths(QStringLiteral("templates/vyn"))) {
        for (const QFileInfo &folder : QDir(root).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot))
            folders.addString(folder.absoluteFilePath());
    }
    *out = &folders;
    return S_OK;
}

HRESULT KVApplication::getUserTemplateFolder(IROStrings **out)
{
    static KROStringsImpl folders;
    if (!out)
        return E_INVALIDARG;
    folders.clear();
    folders.addString(zrt::dirs::templates());
    *out = &folders;
    return S_OK;
}

HRESULT KVApplication::getDefaultTemplate(BSTR *out)
{
    if (!out)
        return E_INVALIDARG;
    // No default is no failure: the caller gets a null string and S_OK. Otherwise the string is
    // the caller's to free.
    const QString path = m_settings->text(Setting::UserDefaultTemplateFile);
    *out = path.isEmpty() ? nullptr : bstrFrom(path);
    return S_OK;
}

HRESULT KVApplication::setTemplates(const WCHAR *next, const WCHAR *standard)
{
    m_settings->setText(Setting::UserDefaultTemplateFile, toQString(standard));
    // Serves the next newPresentation. If just a standard is given, the built-in newfile.pptx
    // takes this place, so the new default does not apply at once.
    m_pendingTemplate = toQString(next);
    // A new default counts from the one after.
    if (m_pendingTemplate.isEmpty() && !toQString(standard).isEmpty())
        m_pendingTemplate = zrt::i18n::getFilePath(QStringLiteral("templates/newfile.pptx"));
    return S_OK;
}

QString KVApplication::findUserBlankTemplate() const
{
    // The order is the precedence: with both blank.potx and blank.pot present, the first is used.
    // A folder of such a name does not count.
    for (const char *name : { "blank.potx", "blank.potm", "blank.pot", "blank.vyt" }) {
        const QString path = zrt::dirs::templates() + QLatin1String(name);
        if (QFileInfo(path).isFile())
            return path;
    }
    return {};
}

HRESULT KVApplication::openUserBlankTemplate()
{
    const QString path = findUserBlankTemplate();
    // S_FALSE tells the caller that there is no such template and nothing was made.
    if (path.isEmpty())
        return S_FALSE;
    VynOpenArgs args;
    args.untitled = true;
    args.addToRecentFiles = false;
    tv_stdptr<KVPresentation> made;
    const HRESULT hr = m_presentations->openFile(path, args, made.put());
    return made ? made->ensureFirstSlide() : hr;
}

HRESULT KVApplication::newPresentation()
{
    // Taken out before use, so a template serves once, even if opening it fails.
    const QString path = std::exchange(m_pendingTemplate, QString());
    tv_stdptr<KVPresentation> made;
    HRESULT hr = S_OK;
    if (path.isEmpty()) {
        hr = NewDocument({}, made.put());
    } else {
        VynOpenArgs args;
        args.untitled = true;
        args.addToRecentFiles = false;
        hr = m_presentations->openFile(path, args, made.put());
    }
    // The object decides, not hr, since a success code such as S_FALSE can come without a
    // presentation.
    if (!made)
        return hr;
    beginProperties(made.get());
    return made->ensureFirstSlide();
}
