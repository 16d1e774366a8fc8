/*
 * Keeps the files that were open last, as objects for scripts and as entries in the settings.
 * Adding a file reads the stored list, fits the objects in memory to it, puts the file in front,
 * cuts the list to its maximum and writes it back. Each file object points to its list and asks it
 * only until it is destroyed, so whatever leaves the list for good is destroyed as well.
 */
#include "vyn/application/collections/recent_files.h"

#include "core/api/enums.h"
#include "core/base/list_place.h"
#include "core/base/share.h"
#include "core/base/variant.h"
#include "core/runtime/product.h"
#include "core/runtime/settings.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/presentations.h"

#include <QFileInfo>

using vynoldapi::RecentFile;
using zbase::tv_stdptr;

KRecentFile::KRecentFile(KRecentFiles *list, QString path, bool readOnly)
    : m_list(list)
    , m_path(std::move(path))
    , m_readOnly(readOnly)
{
}

// "/a/b.pptx" gives "b.pptx". Without a slash lastIndexOf gives -1, and mid(0) is the whole path.
HRESULT KRecentFile::get_Name(BSTR *result)
{
    // A null result wins over a destroyed object: E_INVALIDARG is given even if both are true.
    if (!result || IsFree())
        return result ? E_FAIL : E_INVALIDARG;
    *result = bstrFrom(m_path.mid(m_path.lastIndexOf(QLatin1Char('/')) + 1));
    return S_OK;
}

// "/a/b.pptx" gives "/a/", with the slash at its end. A path without a slash gives an empty text.
HRESULT KRecentFile::get_Path(BSTR *result)
{
    if (!result || IsFree())
        return result ? E_FAIL : E_INVALIDARG;
    *result = bstrFrom(m_path.left(m_path.lastIndexOf(QLatin1Char('/')) + 1));
    return S_OK;
}

// Counts from 1 for the newest file, and changes as other files come and go.
HRESULT KRecentFile::get_Index(int32_t *result)
{
    if (!result || IsFree())
        return result ? E_FAIL : E_INVALIDARG;
    *result = m_list->indexOf(this) + 1;
    return S_OK;
}

HRESULT KRecentFile::get_ReadOnly(BOOL *result)
{
    // Scripts know true as -1, not as 1.
    if (!result || IsFree())
        return result ? E_FAIL : E_INVALIDARG;
    *result = m_readOnly ? -1 : 0;
    return S_OK;
}

HRESULT KRecentFile::put_ReadOnly(BOOL value)
{
    if (IsFree())
        return E_FAIL;
    // Any value but 0 counts as true, so both 1 and -1 will do.
    m_readOnly = value;
    m_list->save();
    return S_OK;
}

HRESULT KRecentFile::Open(vynoldapi::_Presentation **result)
{
    // Delete below may drop the list's reference, but m_path and this object are needed until the
    // return.
    const tv_stdptr<IKCoreObject> hold(this);
    const auto application = zbase::queryInterface<vynoldapi::ApplicationBase>(GetApplication());
    tv_stdptr<vynoldapi::Presentations> presentations;
    if (!application || FAILED(application->get_Presentations(presentations.put())))
        return E_FAIL;
    const HRESULT hr = presentations->Open(zbase::tv_bstr(m_path).get(), VARIANT(), VARIANT(),
        m_readOnly ? oldapi::zavTrue : oldapi::zavFalse, oldapi::zavFalse, oldapi::zavTrue, result);
    // A file that is gone leaves the list. One that exists but didn't open stays, as it may open
    // another time.
    if (FAILED(hr) && !QFileInfo::exists(m_path))
        Delete();
    return hr;
}

HRESULT KRecentFile::Delete()
{
    if (IsFree())
        return E_FAIL;
    m_list->remove(this);
    return S_OK;
}

// ---- The list ----

static int allowedMaximum(int wanted)
{
    // -1 and 101 both become 100. 0 is allowed and switches the list off.
    return wanted < 0 || wanted > KRecentFiles::Limit ? int(KRecentFiles::Limit) : wanted;
}

/// Other running programs change the list, too. Files that stay in it keep their objects, which scripts may hold.
void KRecentFiles::load()
{
    KxSettings store;
    store.beginGroup(QStringLiteral("RecentFiles"));
    m_maximum = allowedMaximum(store.value(QStringLiteral("maximum"), Limit).toInt());
    const bool isHidden = zrt::product::isSupported(QStringLiteral("EnableHideRecentRecord"));
    // When the records are hidden nothing is read, and trim(0) at the end empties the list in
    // memory.
    const int count = isHidden ? 0 : qMin(store.value(QStringLiteral("count")).toInt(), m_maximum);
    int place = 0;
    for (int i = 1; i <= count; ++i) {
        store.beginGroup(QStringLiteral("files/%1").arg(i));
        const QString path = store.value(QStringLiteral("path")).toString();
        const bool isReadOnly = store.value(QStringLiteral("readonly")).toInt();
        store.endGroup();
        const int known = indexOfPath(path);
        // Places below "place" are settled. A path found there is stored twice, and moving it
        // again would upset the order.
        if (path.isEmpty() || (known >= 0 && known < place))
            continue;
        if (known < 0) {
            insert(place, path, isReadOnly);
        } else if (known > place) {
            // The list may hold the last reference, so this one keeps the file alive between the
            // two calls. With A, B, C in memory and C, A stored, C moves to the front, A is then
            // in its place already, and B is left for trim.
            const tv_stdptr<KRecentFile> file(fileAt(known));
            removeItem(file.get());
            insertItem(uint32_t(place), static_cast<RecentFile *>(file.get()));
        }
        ++place;
    }
    // Files behind the stored ones were taken out by another run, or exceed the maximum.
    trim(place);
}

void KRecentFiles::save() const
{
    KxSettings store;
    store.beginGroup(QStringLiteral("RecentFiles"));
    store.setValue(QStringLiteral("maximum"), m_maximum);
    store.setValue(QStringLiteral("count"), int(m_items.size()));
    for (int i = 0; i < int(m_items.size()); ++i) {
        store.beginGroup(QStringLiteral("files/%1").arg(i + 1));
        store.setValue(QStringLiteral("path"), fileAt(i)->path());
        store.setValue(QStringLiteral("readonly"), int(fileAt(i)->isReadOnly()));
        store.endGroup();
    }
    // A longer list may have been stored before. Its entries behind the new end are removed up to
    // the first gap, which is enough as they are numbered without gaps.
    for (int i = int(m_items.size()) + 1; store.contains(QStringLiteral("files/%1/path").arg(i)); ++i)
        store.remove(QStringLiteral("files/%1").arg(i));
}

int KRecentFiles::indexOfPath(const QString &path) const
{
    for (int i = 0; i < int(m_items.size()); ++i) {
        if (fileAt(i)->path() == path)
            return i;
    }
    return -1;
}

void KRecentFiles::insert(int index, const QString &path, bool readOnly)
{
    const auto file = zbase::adoptPtr(zbase::KComObject<KRecentFile>::create(this, path, readOnly));
    file->_Create(GetApplication(), GetApplication());
    insertItem(uint32_t(index), static_cast<RecentFile *>(file.get()));
}

void KRecentFiles::remove(KRecentFile *file)
{
    // removeItem may drop the last reference, and the file must still be there for Destroy.
    const tv_stdptr<KRecentFile> hold(file);
    removeItem(file);
    file->Destroy();
    save();
}

void KRecentFiles::trim(int most)
{
    while (int(m_items.size()) > most) {
        const tv_stdptr<KRecentFile> oldest(fileAt(int(m_items.size()) - 1));
        removeItem(oldest.get());
        oldest->Destroy();
    }
}

HRESULT KRecentFiles::add(const QString &path, bool readOnly, RecentFile **out)
{
    // Without this, save would overwrite what other runs have added since the last reading.
    load();
    if (!m_maximum)
        return S_FALSE;
    const int known = indexOfPath(path);
    // A known file gets a new object with the new read-only state. The old one is destroyed, so
    // scripts that hold it get E_FAIL from then on.
    if (known >= 0) {
        const tv_stdptr<KRecentFile> old(fileAt(known));
        removeItem(old.get());
        old->Destroy();
    }
    insert(0, path, readOnly);
    // After the insertion, as a full list of 100 holds 101 files for a moment; the oldest one
    // goes.
    trim(m_maximum);
    save();
    return out ? Item(1, out) : S_OK;
}

HRESULT KRecentFiles::get_Count(int32_t *result)
{
    if (!result)
        return E_INVALIDARG;
    *result = int32_t(GetCount());
    return S_OK;
}

HRESULT KRecentFiles::get_Maximum(int32_t *result)
{
    if (!result)
        return E_INVALIDARG;
    *result = m_maximum;
    return S_OK;
}

HRESULT KRecentFiles::put_Maximum(int32_t value)
{
    m_maximum = allowedMaximum(value);
    trim(m_maximum);
    save();
    return S_OK;
}

HRESULT KRecentFiles::FindPath(BSTR path, RecentFile **result)
{
    // An unknown path gives -1 + 1 = 0, one less than the first index of scripts.
    return Item(indexOfPath(bstrToQString(path)) + 1, result);
}

HRESULT KRecentFiles::Item(int32_t index, RecentFile **result)
{
    return zbase::share(itemAt(uint32_t(listPlace(index))), result);
}

HRESULT KRecentFiles::Add(VARIANT document, BOOL readOnly, RecentFile **result)
{
    const VariantArg given(document);
    if (given.isText())
        return add(toQString(given.toBstr()), readOnly, result);
    zbase::tv_bstr path;
    const auto presentation = zbase::queryInterface<vynoldapi::_Presentation>(given.toUnknown());
    if (!presentation || FAILED(presentation->get_FullName(path.put())))
        return E_FAIL;
    return add(path.toQString(), readOnly, result);
}
