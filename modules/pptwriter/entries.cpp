// How the program reaches the writer of binary presentations.
#include "core/base/com_object.h"
#include "core/base/module_loader.h"
#include "core/markup/content_events.h"
#include "core/markup/document_passwords.h"
#include "core/markup/filter_service.h"
#include "core/markup/save_medium.h"
#include "core/runtime/gpcrypt.h"
#include "modules/pptwriter/deck_records.h"
#include "modules/pptwriter/told_document.h"
#include "vyn/io/content/content_source.h"
#include "vyn/io/content/content_tags.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/passwords.h"
#include "vyn/model/document/presentation.h"

#include <QIODevice>

#include <limits>
#include <memory>
#include <numeric>

using zbase::tv_stdptr;

namespace {

// Holds one deck as a content tree and turns it into file bytes on write(). The tree is filled
// either by `teller`, bit by bit, or from outside through the handler that
// filterpluginContentToFile gives away; in the second case there is no teller.
class DeckSnapshot final : public zbase::KUnknown<IKSnapshot> {
public:
    HRESULT describe(double seconds) override
    {
        // Without a teller nothing is left to tell, so the answer is S_OK at once. S_FALSE keeps
        // the teller for another call; any other result drops it.
        const HRESULT hr = teller ? teller->tell(seconds) : S_OK;
        if (hr != S_FALSE)
            teller.reset();
        return hr;
    }
    int64_t size() override { return m_size; }
    HRESULT write(tagFILTERMEDIUM *medium, IBreakIO *work) override
    {
        if (!medium)
            return E_INVALIDARG;
        // An endless allowance of time, because the records need the whole tree.
        const HRESULT described = describe(std::numeric_limits<double>::infinity()); // unless somebody did
        if (FAILED(described))
            return described;
        // Such a tree has to be brought into our own form first, and one without slides is refused
        // rather than written.
        if (isFromElsewhere) {
            content->document = ppt::ownDocument(std::move(content->document));
            if (!content->document.child(content::Document).child(content::SlidesPart).tag)
                return E_FAIL;
        }
        // A locked deck gets no password here, since the finished file is encoded as a whole
        // below.
        std::vector<QByteArray> file = ppt::DeckRecords(content->document).file(work, isLocked ? QString() : password);
        if (file.empty())
            return IoStoppedByUser;
        if (isLocked) {
            // Encoding works on one run of bytes, so the pieces are joined first.
            QByteArray whole;
            for (const QByteArray &piece : file)
                whole += piece;
            if (!zrt::gpcrypt::Encode(password, whole))
                return E_FAIL;
            file = { whole };
        }
        m_size = std::accumulate(file.begin(), file.end(), int64_t(0), [](int64_t size, const QByteArray &piece) { return size + piece.size(); });
        return opc::saveTo(medium, {}, [&](QIODevice *device) -> HRESULT {
            for (const QByteArray &piece : file) {
                if (work && work->IsCancelled())
                    return IoStoppedByUser;
                if (device->write(piece) != piece.size())
                    return STG_E_WRITEFAULT;
            }
            return S_OK;
        });
    }

    // Declared before the teller, which keeps a raw pointer to it: members are destroyed in
    // reverse order.
    tv_stdptr<ppt::ContentTree> content = zbase::adoptPtr(new ppt::ContentTree);
    std::unique_ptr<PresentationTeller> teller; ///< while there is more to describe
    QString password; ///< empty: everybody can open it
    bool isLocked = false; ///< all of it, and not as other programs do
    bool isFromElsewhere = false; ///< a module told it in its own way

private:
    int64_t m_size = 0; ///< once all of it is made
};

}

MODULE_ENTRY HRESULT filterpluginExportSnapshot(uint32_t id, IKFilterEventNotify *, IUnknown *source, IKSnapshot **out)
{
    const auto face = zbase::queryInterface<IPresentation>(source);
    // A source that is no presentation gives a null face, and the cast keeps it null.
    auto *presentation = dynamic_cast<KPresentation *>(face.get());
    if (!presentation || !out)
        return E_INVALIDARG;
    auto snapshot = zbase::adoptPtr(new DeckSnapshot);
    snapshot->isLocked = id == fileType(FormatVydj)->filterId;
    if (const auto passwords = passwordsOf(presentation))
        snapshot->password = passwords->openPassword();
    snapshot->teller = std::make_unique<PresentationTeller>(presentation, snapshot->content.get());
    *out = snapshot.detach();
    return S_OK;
}

/// For readers that know a document only as what they tell.
MODULE_ENTRY HRESULT filterpluginContentToFile(IKContentHandler **handler, IKSnapshot **file)
{
    // The handler keeps the tree alive and the file keeps the snapshot; both share one tree, so it
    // must be filled before the file is written.
    const auto snapshot = zbase::adoptPtr(new DeckSnapshot);
    snapshot->isFromElsewhere = true;
    *handler = tv_stdptr<ppt::ContentTree>(snapshot->content).detach();
    *file = tv_stdptr<DeckSnapshot>(snapshot).detach();
    return S_OK;
}
