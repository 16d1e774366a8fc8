/*
 * Finds, creates, opens and compares presentations, for the program itself and for scripts.
 * Opening runs in two ways: openFile and openMedium are done when they return, while startOpening
 * queues a reader in m_openings and leaves the end to endOpening. Both ways ask listeners first
 * and, unless an earlier check failed, load through openTold, which reports the outcome and fires
 * the closing event. Files with an add-in suffix branch off to the application before that. The
 * script methods turn tri-states and variants into VynOpenArgs and number the presentations
 * without those that are leaving.
 */
#include "vyn/application/presentation/presentations.h"

#include "core/api/enums.h"
#include "core/base/files.h"
#include "core/base/filter_medium.h"
#include "core/base/real_path.h"
#include "core/layer/shell_service.h"
#include "core/markup/filter_service.h"
#include "core/runtime/log.h"
#include "core/runtime/name_list.h"
#include "core/runtime/running_work.h"
#include "core/runtime/texts.h"
#include "vyn/api/interfaces/events.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/opening/presentation_opening.h"
#include "vyn/application/presentation/opening/web_dav.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/saving/presentation_saving.h"
#include "vyn/application/presentation/scratch_presentation.h"
#include "vyn/application/windows/busy_main_window.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/io/compare/comparers.h"
#include "vyn/model/document/presentation.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QTimer>

using vynoldapi::_Presentation;
using zbase::tv_stdptr;

KVPresentations::KVPresentations(KVApplication *application)
    : m_owner(application)
{
}

KVPresentations::~KVPresentations() = default;

KVPresentation *KVPresentations::presentationAt(uint32_t index)
{
    return dynamic_cast<KVPresentation *>(itemAt(index));
}

KVPresentation *KVPresentations::findByPath(const QString &path)
{
    return findByRealPath(realPath(path)); // the others may lie where nobody answers any more
}

KVPresentation *KVPresentations::findByRealPath(const QString &wanted)
{
    // An empty path ends the search at once; otherwise it would equal the empty target of a
    // presentation that isn't being saved.
    for (uint32_t i = 0; i < GetCount() && !wanted.isEmpty(); ++i) {
        KVPresentation *candidate = presentationAt(i);
        // The second test also finds a presentation whose saving goes to this path, though its own
        // file still lies elsewhere or it has none yet.
        if ((candidate->hasFile() && knownRealPath(candidate->fullPath()) == wanted) || candidate->saving().target() == wanted)
            return candidate;
    }
    return nullptr;
}

KVPresentation *KVPresentations::findByIdentity(const QString &identity)
{
    // Ends at the null that presentationAt gives past the end, so it needs no count.
    for (uint32_t i = 0; KVPresentation *presentation = presentationAt(i); ++i) {
        if (presentation->coreDocument() && presentation->coreDocument()->identity() == identity)
            return presentation;
    }
    return nullptr;
}

QString KVPresentations::nextDefaultName()
{
    const WCHAR *name = NamedText("Presentation").characters();
    return toQString(name) + QString::number(++m_lastNumber);
}

void KVPresentations::closeReplaceableBlank()
{
    // Closes one at most, and returns right after it: Close can change the list, and then neither
    // the index nor the count would fit any more.
    for (uint32_t i = 0; i < GetCount(); ++i) {
        if (presentationAt(i)->isReplaceableBlank()) {
            presentationAt(i)->Close(VARIANT_TRUE);
            return;
        }
    }
}

/// A file that brings macros for all presentations isn't shown.
static bool isAddIn(const QString &path)
{
    // Only what follows the last dot counts, in any case: "Tools.PPAM" is an add-in,
    // "Tools.ppam.pptx" isn't.
    return QStringList { "ppam", "ppa" }.contains(QFileInfo(path).suffix(), Qt::CaseInsensitive);
}

/// Any listener can refuse it.
static bool mayOpen(KVApplication *application, const QString &path)
{
    // Listeners answer through this variable, whose address travels in the notification as a plain
    // number. It has to live until FireCoreNotify returns.
    int16_t cancel = 0;
    zavNotfiyArg1<const WCHAR *> question(NotifyNewDocumentPath, application, wstr(path));
    question.arg = reinterpret_cast<ZVALUE>(&cancel);
    // Refused only when the notification was handled and cancel was set as well. After a refusal
    // the event isn't fired, so its listeners don't hear of a file that won't be opened.
    const bool isRefused = application->FireCoreNotify(&question) && cancel;
    return !isRefused && application->fireEvent(application->presentations(), EventBeforeOpen, 1, path);
}

HRESULT KVPresentations::openFile(const QString &path, VynOpenArgs args, KVPresentation **out)
{
    if (isAddIn(path))
        return m_owner->openAddIn(path, args.quiet);
    // S_FALSE passes SUCCEEDED, and out stays untouched here. Callers who need the document have
    // to start with a null pointer and test that, not just the result.
    if (!mayOpen(m_owner, path))
        return S_FALSE;
    tagFILTERMEDIUM file;
    file.kind = MediumFile;
    file.name = bstrFrom(path);
    const KFilterMediumGuardian guardian(file);
    // Points at the local medium, so these args are good only until this method returns. That is
    // enough, as openTold has loaded the document by then.
    args.source = &file;
    return openTold(path, args, out);
}

HRESULT KVPresentations::openMedium(const tagFILTERMEDIUM *medium, VynOpenArgs args, KVPresentation **out)
{
    // Only a file medium brings a name of its own. For the others, listeners get to know the name
    // that the caller put into args.
    const QString name = medium->kind == MediumFile ? bstrToQString(medium->name) : args.displayName;
    if (!m_owner->fireEvent(this, EventBeforeOpen, 1, name))
        return S_FALSE;
    args.quiet = args.quiet || !args.withWindow;
    tagFILTERMEDIUM source;
    const HRESULT copied = _zav_CopyFilterMedium(medium, &source);
    if (FAILED(copied))
        return copied;
    // Guards the copy, not the caller's medium, and only once copying has succeeded: a failed copy
    // leaves nothing to release here.
    const KFilterMediumGuardian guardian(source);
    args.source = &source;
    return openTold(name, args, out);
}

HRESULT KVPresentations::openTold(const QString &path, VynOpenArgs &args, KVPresentation **out)
{
    tv_stdptr<KVPresentation> opened;
    HRESULT hr = S_OK;
    {
        // The block ends the busy state before messages and events follow, so listeners don't run
        // under it.
        const BusyMainWindow busy;
        hr = m_owner->OpenDocument(args, opened.put());
    }
    // Where no window says so, what scripts make of a part would pass for the whole.
    if (opened && (!args.withWindow || !m_owner->shellService()) && opened->notices().all().count(KPresentationNotices::Shortened))
        tellShortened(QFileInfo(path).fileName(), nullptr);
    // After success, args.status is reported instead of hr. As args is a reference, this is the
    // caller's own structure, with whatever the opening left there.
    _zav_CollectIOErrorData(FAILED(hr) ? hr : args.status, 0, wstr(path), "vyn", "open");
    m_owner->fireEvent(this, SUCCEEDED(hr) ? EventAfterOpen : EventOpenFailed, hr, path);
    // Hands the only reference held here to the caller. Without out, it is released on return.
    if (out)
        *out = opened.detach();
    return hr;
}

/// File managers show "~$Deck.pptx", which only tells who works on Deck.pptx. Whoever opens it misses that one.
static QString meantBy(const QString &path)
{
    const QFileInfo sign(path);
    // Cuts two characters whether or not they are the sign. For "~$Deck.pptx" that gives
    // "Deck.pptx" in the same folder; for a plain "Deck.pptx" it gives "ck.pptx", which the test
    // for "~$" below discards.
    const QString document = sign.dir().filePath(sign.fileName().mid(2));
    return sign.fileName().startsWith(QLatin1String("~$")) && QFileInfo::exists(document) ? document : path;
}

void KVPresentations::startOpening(const QString &path, VynOpenArgs args, std::function<void(KVPresentation *)> then)
{
    if (isAddIn(path)) {
        m_owner->openAddIn(path, args.quiet);
        if (then)
            then(nullptr);
        return;
    }
    const QString file = meantBy(stdPath(path));
    // Compared after meantBy, so "~$Deck.pptx" and "Deck.pptx" count as one file. A second request
    // while the first is on its way ends here without a call of `then`. Untitled copies are
    // exempt, as each becomes a document of its own.
    const auto isSame = [&file](const auto &opening) { return opening->path() == file; };
    if (!args.untitled && std::any_of(m_openings.begin(), m_openings.end(), isSame))
        return;
    if (!mayOpen(m_owner, path))
        return;
    tagFILTERMEDIUM medium;
    medium.kind = MediumFile;
    medium.name = bstrFrom(file);
    const KFilterMediumGuardian guardian(medium);
    args.source = &medium;
    m_openings.push_back(std::make_unique<KPresentationOpening>(m_owner, args));
    // Stays valid when the vector grows: that moves the unique_ptr, not the opening. It also
    // serves as the key by which endOpening finds the entry.
    KPresentationOpening *opening = m_openings.back().get();
    // What people open together comes up in its order.
    const auto isBeforeTurn = [this, opening] {
        const auto own = std::find_if(m_openings.begin(), m_openings.end(), [opening](const auto &o) { return o.get() == opening; });
        // True while an earlier opening that isn't slow is still queued. With A, B and C, C comes
        // after A and B; once A turns slow, only B holds it up.
        return std::any_of(m_openings.begin(), own, [](const auto &before) { return !before->isSlow(); });
    };
    opening->start([this, opening, then = std::move(then)] { endOpening(opening, then); }, isBeforeTurn);
}

/// Behind the one that people work in.
static void tellItIsThere(const QString &path)
{
    constexpr int Shown = 6000; ///< milliseconds
    const QString text = withFile(QCoreApplication::translate("vyn_vynuil", "“%1” is open"), path);
    auto *message = new KRunningWork(text, {}, qApp);
    message->setProgress(1, 1);
    // The message is also the context of the timer: if it is deleted earlier, the timer no longer
    // fires for it.
    QTimer::singleShot(Shown, message, &QObject::deleteLater);
}

void KVPresentations::endOpening(KPresentationOpening *ended, const std::function<void(KVPresentation *)> &then)
{
    // Listeners and `then` run foreign code that may drop the last other reference to this list,
    // which is still used below.
    const tv_stdptr<KVPresentations> held(this);
    const auto place = std::find_if(m_openings.begin(), m_openings.end(), [ended](const auto &o) { return o.get() == ended; });
    // Taken out of the queue before any listener runs, so that nobody waits for it or takes the
    // file for one still on its way. The local pointer keeps path and args alive to the end. The
    // entry must be there: place isn't tested.
    const std::unique_ptr<KPresentationOpening> opening = std::move(*place);
    m_openings.erase(place);
    tv_stdptr<KVPresentation> opened;
    VynOpenArgs &args = opening->args();
    // No value means that nothing was checked beforehand, which counts as S_OK. After a failed
    // check only the event is fired; openTold isn't called.
    if (const HRESULT checked = args.checked.value_or(S_OK); FAILED(checked)) // people know why
        m_owner->fireEvent(this, EventOpenFailed, checked, opening->path());
    else
        openTold(opening->path(), args, opened.put());
    if (opened && !args.activate)
        tellItIsThere(opening->path());
    if (then)
        then(opened.get());
    // Looked at after `then`, which may have started another opening; in that case the callbacks
    // go on waiting. The exchange empties the list first, so a callback can register new ones
    // without disturbing this loop.
    if (m_openings.empty()) {
        for (const auto &next : std::exchange(m_afterOpening, {}))
            next();
    }
}

void KVPresentations::afterOpening(std::function<void()> then)
{
    if (m_openings.empty())
        then();
    else
        m_afterOpening.push_back(std::move(then));
}

void KVPresentations::waitForOpenings()
{
    // Takes the front anew in each round, because endOpening erases it from the vector. Openings
    // added meanwhile are waited for, too. The loop relies on wait leading to endOpening.
    while (!m_openings.empty())
        m_openings.front()->wait();
}

// ---- For scripts ----

/// What callers leave out.
constexpr auto NotSaid = oldapi::ZavTriState(-3);

static bool isTrue(oldapi::ZavTriState value)
{
    // An argument left out counts as no. Where it should mean yes, the caller tests for NotSaid
    // first, as Open does for the window.
    return value != oldapi::zavFalse && value != NotSaid;
}

static bool isSwitch(const VariantArg &value)
{
    // Besides real booleans, the numbers -1, 0 and 1 count, as scripts write true and false that
    // way.
    return value.type() == VT_BOOL || (value.isNumber() && std::abs(value.toLong()) <= 1);
}

static bool isPassword(const VariantArg &value)
{
    // False stands for "no password" and passes; true can't be one.
    return value.isMissing() || value.isText() || (isSwitch(value) && !value.toBool());
}

/// Programs work beside people: what they open never covers a talk.
static bool mayComeToFront(KVApplication *application)
{
    return !application->slideShowWindows()->GetCount();
}

/// As scripts see them.
static std::vector<KVPresentation *> staying(KVPresentations *all)
{
    // Plain pointers without references: use them at once, before anything can close a
    // presentation.
    std::vector<KVPresentation *> found;
    for (uint32_t i = 0; i < all->GetCount(); ++i) {
        if (KVPresentation *one = all->presentationAt(i); one && !one->isLeaving())
            found.push_back(one);
    }
    return found;
}

HRESULT KVPresentations::get_Count(int32_t *result)
{
    if (!result)
        return E_INVALIDARG;
    *result = int32_t(staying(this).size());
    return S_OK;
}

HRESULT KVPresentations::Item(VARIANT index, _Presentation **result)
{
    if (!result)
        return E_INVALIDARG;
    KVariant value;
    // Follows a reference to its value, as scripts often pass variables by reference.
    VariantCopyInd(value.put(), &index);
    KVPresentation *found = nullptr;
    if (value.vt == VT_BSTR) {
        const QString text = value.toQString();
        // The full path goes first. Failing that, the name without folder and last suffix decides,
        // so "Deck" finds "Deck.pptx"; the first match in the list wins.
        found = findByPath(text);
        const QString name = QFileInfo(text).completeBaseName();
        for (uint32_t i = 0; i < GetCount() && !found; ++i) {
            if (QFileInfo(presentationAt(i)->fullPath()).completeBaseName() == name)
                found = presentationAt(i);
        }
    } else if (SUCCEEDED(VariantChangeType(&value, &value, 0, VT_I4))) {
        const auto all = staying(this);
        // Scripts count from 1, over the same list as get_Count: 1 gives all[0], while 0, negative
        // numbers and those past the end give null.
        found = value.lVal > 0 && size_t(value.lVal) <= all.size() ? all[size_t(value.lVal - 1)] : nullptr;
    }
    if (!found)
        return S_OK;
    // The searches above add no reference, but the caller will release the one he gets.
    found->AddRef();
    *result = forScripts(found);
    return S_OK;
}

HRESULT KVPresentations::Add(oldapi::ZavTriState withWindow, _Presentation **result)
{
    NewDocumentArgs args;
    args.withWindow = isTrue(withWindow);
    args.activate = mayComeToFront(m_owner);
    tv_stdptr<KVPresentation> made;
    const HRESULT hr = m_owner->NewDocument(args, made.put());
    if (SUCCEEDED(hr) && result)
        *result = forScripts(made.detach());
    return hr;
}

HRESULT KVPresentations::Open(BSTR fileName, VARIANT openPassword, VARIANT writePassword, oldapi::ZavTriState readOnly,
    oldapi::ZavTriState untitled, oldapi::ZavTriState withWindow, _Presentation **result)
{
    const VariantArg first(openPassword), second(writePassword);
    VynOpenArgs args;
    args.readOnly = isTrue(readOnly);
    args.untitled = isTrue(untitled);
    args.withWindow = isTrue(withWindow);
    // Callers who leave out the passwords have everything two places early. Open(file, True,
    // False, False) arrives as openPassword, writePassword and readOnly, and means read-only, not
    // untitled, without a window. An explicit untitled argument rules this reading out.
    if (isSwitch(first) && (second.isMissing() || isSwitch(second)) && untitled == NotSaid) {
        // From habit, many know no passwords here: what follows the file says how to open it.
        args.readOnly = first.toBool();
        args.untitled = second.toBool();
        // In this reading readOnly carries the window switch, and leaving it out means a window.
        args.withWindow = readOnly == NotSaid || isTrue(readOnly);
    } else if (!isPassword(first) || !isPassword(second)) {
        return E_INVALIDARG;
    }
    args.openPassword = first.isText() ? bstrToQString(first.toBstr()) : QString();
    args.modifyPassword = second.isText() ? bstrToQString(second.toBstr()) : QString();
    args.activate = mayComeToFront(m_owner);
    args.quiet = !args.withWindow; // whoever works through files unseen wants an answer, no questions
    tv_stdptr<KVPresentation> opened;
    const QString name = bstrToQString(fileName);
    const QUrl address(name);
    const bool isOnServer = address.scheme() == QLatin1String("http") || address.scheme() == QLatin1String("https");
    const HRESULT hr = isOnServer ? openFromServer(this, address, args, opened.put()) : openFile(name, args, opened.put());
    if (result)
        *result = forScripts(opened.detach());
    return hr;
}

HRESULT KVPresentations::Compare(BSTR first, BSTR second, BSTR report, VARIANT_BOOL *result)
{
    OpenFreePresentationFileHelper one, other;
    HRESULT hr = one.read(bstrToQString(first), nullptr);
    if (SUCCEEDED(hr))
        hr = other.read(bstrToQString(second), nullptr);
    // Both documents need their page masters before they are compared. After any failure the
    // remaining steps are skipped and hr keeps the first error.
    for (const OpenFreePresentationFileHelper *side : { &one, &other }) {
        if (SUCCEEDED(hr))
            hr = ensurePageMasters(side->document());
    }
    if (FAILED(hr))
        return hr;
    const QString text = differences(one.document(), other.document());
    // Equal documents write no report, so a file already at that path stays as it was.
    if (!text.isEmpty())
        hr = writeWholeFile(bstrToQString(report), text.toLocal8Bit());
    if (FAILED(hr))
        return hr;
    // True means that they differ. The result is set only after the report has been written.
    if (result)
        *result = text.isEmpty() ? VARIANT_FALSE : VARIANT_TRUE;
    return S_OK;
}
