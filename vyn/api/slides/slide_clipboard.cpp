/*
 * Brings slides, masters and layouts from clipboard data into a presentation. The three paste
 * functions check their target, describe the job in a SlidesImportEnvParam and hand it to
 * import(), which opens the package as a stream, runs importPages and measures how far the
 * collection has grown. Slides also need a decision about their design, made in pasteSlides before
 * the import starts.
 */
#include "vyn/api/slides/slide_clipboard.h"

#include "core/base/ptr.h"
#include "core/base/stream.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/master_visitor.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layout.h"

using namespace vynMimeData;
using zbase::tv_stdptr;

/// countOf: int (), of the collection that grows.
template <class Count>
static HRESULT import(const QMimeData *data, SlidesImportEnvParam how, Count &&countOf, int *count)
{
    tv_stdptr<IStream> stream;
    const QByteArray package = ownData(data, SlidesPackage);
    if (package.isEmpty() || !how.target || FAILED(createStreamOnBytes(package, stream.put())))
        return E_FAIL;
    // The parameters are this function's own copy and only borrow the stream, so stream and
    // package have to live until importPages returns.
    how.source = stream.get();
    const int before = countOf();
    const HRESULT hr = importPages(&how);
    // Written even when the import failed, so pages that came in before the failure are counted: 5
    // before and 8 after give 3. The early return above leaves count untouched.
    if (count)
        *count = countOf() - before;
    return hr;
}

/// The design that slides take which come in behind so many others.
static IMaster *designAt(IPresentation *presentation, int position)
{
    // Position 3 looks at item 2, the slide just in front; position 0 has none in front and takes
    // the first slide.
    ISlide *neighbour = presentation->slides()->item(std::max(position - 1, 0));
    IMasterBase *layout = neighbour ? neighbour->getFollowedSlide() : nullptr;
    // Without a neighbour or its layout, as in a presentation with no slides, the first master is
    // used.
    return layout ? dynamic_cast<IMaster *>(layout->getFollowedSlide()) : presentation->designs()->masterItem(0);
}

HRESULT pasteSlides(const QMimeData *data, IPresentation *presentation, int position, PastedDesign design, int *count)
{
    const ContentKind kind = contentKindOf(data);
    if (!presentation || kind != SlidesCopied)
        return E_FAIL;
    SlidesImportEnvParam how;
    how.target = presentation;
    how.position = position;
    // Own keeps the design in any case, Usual only if comesFrom() holds for this presentation;
    // otherwise the slides take the design of their new neighbour.
    how.keepsDesign = design == PastedDesign::Own || (design == PastedDesign::Usual && comesFrom(data, presentation));
    how.design = how.keepsDesign ? nullptr : designAt(presentation, position);
    return import(
        data, how,
        [presentation] {
            int slides = 0;
            presentation->slides()->getCount(&slides);
            return slides;
        },
        count);
}

static int masterCount(IPresentation *presentation)
{
    int count = 0;
    // Relies on masterItem() answering null behind the last master.
    while (presentation->designs()->masterItem(count))
        ++count;
    return count;
}

HRESULT pasteMasters(const QMimeData *data, IPresentation *presentation, int position, int *count)
{
    if (!presentation)
        return E_FAIL;
    SlidesImportEnvParam how;
    how.target = presentation;
    how.kind = SlidesImportEnvParam::Designs;
    how.position = position;
    return import(data, how, [presentation] { return masterCount(presentation); }, count);
}

HRESULT pasteLayouts(const QMimeData *data, IMaster *master, int position, int *count)
{
    if (!master || contentKindOf(data) != LayoutsCopied)
        return E_FAIL;
    SlidesImportEnvParam how;
    how.target = master->getPresentation();
    how.kind = SlidesImportEnvParam::Layouts;
    how.design = master;
    // Callers count positions as the API does; the import wants the index in the master's
    // container.
    how.position = changeLayoutApiPosToContainerIndex(master, position);
    // Counts the layouts of this master alone.
    return import(data, how, [master] { return master->followLayoutCount(); }, count);
}
