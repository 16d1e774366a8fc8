/*
 * Implements the automation object for a slide or its notes page, along with the functions that
 * create such page objects. Methods that need a real slide use slide(), which is null for a notes
 * page; those that a notes page answers on behalf of its slide use shownSlide(). Edits run inside
 * change(), which hands the page to a lambda, and the work itself is left to functions of the
 * model such as moveSlides() or changeSlideLayout(). Positions are counted from 1 outside and from
 * 0 inside.
 */
#include "vyn/automation/slides/slide.h"

#include "core/base/files.h"
#include "core/base/list_place.h"
#include "core/base/strings.h"
#include "vyn/application/designs/template_file.h"
#include "vyn/automation/presentation/tags.h"
#include "vyn/application/designs/apply_design.h"
#include "vyn/application/gate/handed_on.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/slides/comments.h"
#include "vyn/automation/slides/masters/master_objects.h"
#include "vyn/automation/slides/masters/office_theme.h"
#include "vyn/automation/slides/slide_objects.h"
#include "vyn/io/export/draw_util.h"
#include "vyn/io/export/picture_file.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/records/sections.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide_copy.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_order.h"
#include "vyn/model/slides/slide_versions.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QBuffer>
#include <QDir>

using oldapi::VySlideLayout;
using zbase::tv_stdptr;

// Wraps a slide or notes page in a new KVSlide. Both pointers are checked before anything is
// created.
HRESULT createSlide(IKCoreObject *parent, ISlideBase *slide, vynoldapi::_Slide **out)
{
    if (!out || !slide)
        return E_INVALIDARG;
    auto *object = zbase::KComObject<KVSlide>::create();
    object->init(parent, slide);
    *out = object;
    return S_OK;
}

// Picks the wrapper by the real type of the page; whatever is neither a layout nor a master
// becomes a slide object. out must not be null. If creating fails and leaves the local pointer
// alone, out receives null.
HRESULT createPageObject(IKCoreObject *parent, ISlideBase *page, IKCoreObject **out)
{
    HRESULT hr = E_FAIL;
    // Layouts are IMasterBase pages too, so they have to be asked for first. The other way round,
    // a layout would get the object of a master.
    if (auto *layout = dynamic_cast<ISlideLayout *>(page)) {
        vynoldapi::CustomLayout *object = nullptr;
        hr = createCustomLayoutObject(parent, layout, &object);
        *out = object;
    } else if (auto *master = dynamic_cast<IMasterBase *>(page)) {
        vynoldapi::_Master *object = nullptr;
        hr = createMasterObject(parent, master, &object);
        *out = object;
    } else {
        vynoldapi::_Slide *object = nullptr;
        hr = createSlide(parent, page, &object);
        *out = object;
    }
    return hr;
}

ISlide *KVSlide::shownSlide() const
{
    auto *notes = page().as<INotesPage>();
    return notes ? notes->slide() : slide();
}

// ---- Which slide it is ----

HRESULT KVSlide::get_Name(BSTR *result)
{
    ISlide *own = slide();
    if (!own || !result)
        return E_FAIL;
    const WCHAR *name = nullptr;
    int index = 0;
    own->getPresentation()->slides()->indexOf(own, &index);
    *result = SUCCEEDED(own->getName(&name)) && name && *name ? SysAllocString(name) : bstrFrom(QStringLiteral("Slide %1").arg(index + 1));
    return S_OK;
}

HRESULT KVSlide::get_SlideID(int32_t *result)
{
    ISlideBase *own = page().get();
    int id = 0;
    // The id also carries the category of the page, which the mask removes. makeSlideId() puts the
    // two together again. The page itself is asked here, so a notes page gives its own number.
    return own && SUCCEEDED(own->getSlideId(&id)) ? answer(result, id & int(SlideNumberMask)) : E_FAIL;
}

HRESULT KVSlide::get_SlideIndex(int32_t *result)
{
    ISlide *own = shownSlide();
    int index = 0;
    return own && SUCCEEDED(own->getPresentation()->slides()->indexOf(own, &index)) ? answer(result, index + 1)
                                                                                    : E_FAIL;
}

HRESULT KVSlide::get_SlideNumber(int32_t *result)
{
    int32_t index = 0;
    int first = 1;
    // Success here also means that shownSlide() is not null, which the next step relies on.
    if (FAILED(get_SlideIndex(&index)))
        return E_FAIL;
    if (IPageSetup *setup = shownSlide()->getPresentation()->pageSetup())
        setup->getFirstSlideNumber(&first);
    // If numbering starts at 0, the third slide has number 2. Without a page setup, first stays 1
    // and the number equals the index.
    return answer(result, index - 1 + first);
}

// ---- What it follows ----

HRESULT KVSlide::get_Layout(VySlideLayout *result)
{
    ISlide *own = slide();
    int type = 0;
    return own && SUCCEEDED(own->getLayoutType(&type)) ? answer(result, type) : E_FAIL;
}

HRESULT KVSlide::put_Layout(VySlideLayout value)
{
    return change<ISlide>(
        "put_Layout",
        [&](ISlide *own) -> HRESULT {
            IMaster *master = masterOf(own);
            const bool known = value >= oldapi::vyLayoutTitle && value <= oldapi::vyLayoutTextClipArt;
            // A value outside the known range, or a slide without a master, ends as a null layout
            // and so as E_INVALIDARG, before the slide is touched.
            ISlideLayout *layout = master && known ? layoutOfType(master, value) : nullptr;
            return layout ? changeSlideLayout(own, layout) : E_INVALIDARG;
        },
        int32_t(value));
}

HRESULT KVSlide::get_SectionIndex(int32_t *result)
{
    ISlide *own = shownSlide();
    int id = 0;
    tv_stdptr<ISections> sections;
    if (!own || FAILED(own->getSlideId(&id)))
        return E_FAIL;
    const bool hasSections = SUCCEEDED(own->getPresentation()->getSections(sections.put())) && sections->getCount();
    // Sections list slides by number, so the category is masked off the id first. Without sections
    // the answer is 1, as if all slides lay in a single one.
    return answer(result, hasSections ? sections->findSectionOfSlide(id & SlideNumberMask) + 1 : 1);
}

HRESULT KVSlide::get_ThemeColorScheme(oldapi::ZavThemeColorScheme **result)
{
    return createThemeColorScheme(this, page(), result);
}

HRESULT KVSlide::get_SlideEx(oldapi::SlideEx **result)
{
    return createSlideEx(GetParent(), slide(), result);
}

HRESULT KVSlide::get_CustomLayout(vynoldapi::CustomLayout **result)
{
    ISlide *own = slide();
    auto *layout = own ? dynamic_cast<ISlideLayout *>(own->getFollowedSlide()) : nullptr;
    return layout ? createCustomLayoutObject(GetParent(), layout, result) : E_FAIL;
}

HRESULT KVSlide::put_CustomLayout(vynoldapi::CustomLayout *value)
{
    const auto layout = zbase::queryInterface<ISlideLayout>(value);
    return change<ISlide>("put_CustomLayout", [&](ISlide *own) {
        // A layout must belong to the same presentation. Unlike put_Design(), nothing is brought
        // over from another one.
        return layout && layout->getPresentation() == own->getPresentation() ? changeSlideLayout(own, layout.get())
                                                                             : E_INVALIDARG;
    });
}

HRESULT KVSlide::get_Master(vynoldapi::_Master **result)
{
    IMaster *master = masterOf(slide());
    return master ? createMasterObject(GetParent(), master, result) : E_FAIL;
}

HRESULT KVSlide::get_Design(vynoldapi::Design **result)
{
    IMaster *master = masterOf(slide());
    return master ? createDesign(GetParent(), master, result) : E_FAIL;
}

HRESULT KVSlide::put_Design(vynoldapi::Design *value)
{
    const auto design = zbase::queryInterface<IMaster>(value);
    return change<ISlide>("put_Design", [&](ISlide *own) {
        // No design at all takes this way, too, as there is no presentation to compare.
        if (!design || design->getPresentation() == own->getPresentation())
            return changeSlideDesign({ own }, design.get());
        // Of another presentation: slides that were copied keep their look.
        KPresentation *target = dynamic_cast<KVPresentation *>(page().document())->coreDocument();
        return applyDesign(target, design.get(), { DesignUse::Given, 0 }, { own });
    });
}

HRESULT KVSlide::ApplyTemplate(BSTR fileName)
{
    const TemplateFile file(bstrToQString(fileName));
    return change<ISlide>(
        "ApplyTemplate",
        [&](ISlide *own) {
            return applyTemplate(dynamic_cast<KVPresentation *>(page().document()), file, kDesignOfFile, { own });
        },
        fileName);
}

HRESULT KVSlide::get_ColorScheme(vynoldapi::ColorScheme **result)
{
    return createColorScheme(this, { page() }, result);
}

HRESULT KVSlide::put_ColorScheme(vynoldapi::ColorScheme *value)
{
    return change("put_ColorScheme", [&](ISlideBase *) { return applyColorScheme({ page() }, value); });
}

// ---- What belongs to it ----

HRESULT KVSlide::get_NotesPage(vynoldapi::SlideRange **result)
{
    ISlide *own = slide();
    INotesPage *notes = own ? own->getNotesPage() : nullptr;
    if (!notes)
        return E_FAIL;
    // Who asks wants to read or write notes, so there is a place for them from now on.
    if (!notes->getShapeTree()->getChildCount()) {
        auto *document = dynamic_cast<KVPresentation *>(page().document());
        // Read before the places are made, as that is a change to the document. Only a document
        // that was saved is marked so again; one with real changes keeps them marked.
        const bool wasSaved = document->isSaved();
        // The result is not looked at: the range is handed out whether or not the places could be
        // made.
        change("get_NotesPage", [&](ISlideBase *) { return notes->createPlaceholdersFromMaster(); });
        if (wasSaved) // empty places are nothing that people would miss
            document->setSaved(true);
    }
    return createSlideRange(GetParent(), { notes }, result);
}

HRESULT KVSlide::get_Comments(vynoldapi::Comments **result)
{
    return slide() ? createComments(this, page(), result) : E_FAIL;
}

HRESULT KVSlide::get_Tags(vynoldapi::Tags **result)
{
    // The lambda below copies this pointer and so holds its own reference to the slide for as long
    // as it exists.
    const tv_stdptr<ISlide> own = slide();
    return own ? createTags(
               this, page().model(), [own](IKTags **out, bool create) { return own->getTags(out, create); }, result)
               : E_FAIL;
}

// ---- Slides among others ----

HRESULT KVSlide::Select()
{
    // Takes the page as it is, so a notes page can be selected, while Copy() needs a slide.
    ISlideBase *own = page().get();
    return own ? selectPages({ own }) : E_FAIL;
}

HRESULT KVSlide::Copy()
{
    ISlide *own = slide();
    return own ? copyPages({ own }) : E_FAIL;
}

HRESULT KVSlide::Cut()
{
    return change<ISlide>("Cut", [&](ISlide *own) {
        // Copying comes first, and the slide is deleted only if that worked, so a failed copy
        // loses nothing.
        const HRESULT hr = Copy();
        return SUCCEEDED(hr) ? deleteSlide(own, true) : hr;
    });
}

HRESULT KVSlide::Delete()
{
    // For a notes page, this deletes the slide that it belongs to.
    return change("Delete", [&](ISlideBase *) { return deleteSlide(shownSlide()); });
}

HRESULT KVSlide::MoveTo(int32_t toPos)
{
    return change<ISlide>(
        "MoveTo",
        [&](ISlide *own) {
            const HRESULT hr = moveSlides({ own }, listPlace(toPos));
            // Elsewhere a moved slide joins the section of the one before it. In first place there
            // is none before it, so it takes the section of what follows. S_FALSE, though a
            // success, doesn't lead here.
            if (hr == S_OK && toPos == 1)
                joinSectionBehind({ own });
            return hr;
        },
        toPos);
}

HRESULT KVSlide::MoveToSectionStart(int32_t section)
{
    tv_stdptr<vynoldapi::SlideRange> alone;
    // The range of slides knows how to do this, so the slide is put into a range of its own and
    // the call passed on.
    const HRESULT hr = slide() ? createSlideRange(GetParent(), { slide() }, alone.put()) : E_FAIL;
    return SUCCEEDED(hr) ? alone->MoveToSectionAt(section, VARIANT_FALSE) : hr;
}

HRESULT KVSlide::Duplicate(vynoldapi::SlideRange **result)
{
    tv_stdptr<ISlide> copy;
    const HRESULT hr = change<ISlide>("Duplicate", [&](ISlide *own) {
        int index = 0;
        own->getPresentation()->slides()->indexOf(own, &index);
        // Directly behind the original: for a slide at place 2, the copy goes to 3.
        return duplicateSlide(own, index + 1, copy.put());
    });
    return SUCCEEDED(hr) && result ? createSlideRange(GetParent(), { copy.get() }, result) : hr;
}

// Works out the size in pixels and the format, draws the slide into memory and then writes the
// file. Arguments are checked before the right to export.
HRESULT KVSlide::Export(BSTR fileName, BSTR filterName, int32_t scaleWidth, int32_t scaleHeight)
{
    ISlide *own = slide();
    const QString path = bstrToQString(fileName);
    if (!own || path.isEmpty() || scaleWidth < 0 || scaleHeight < 0)
        return E_INVALIDARG;
    if (!mayDo(page().document(), RightExport))
        return E_ACCESSDENIED;
    constexpr int Largest = 20000;
    const QSizeF page = getSlideSizeF(own->getPresentation());
    // A missing side follows from the other by the shape of the page. The page is measured in 1440
    // units per inch, so dividing by 15 gives 96 pixels per inch: 14400 by 10800 becomes 960 by
    // 720. A height of 360 alone gives a width of 480. If both are given, they are used as they
    // are, even when that distorts the picture.
    const int width = scaleWidth > 0 ? scaleWidth
        : scaleHeight > 0            ? qRound(scaleHeight * page.width() / page.height())
                                     : qRound(page.width() / 15);
    const int height = scaleHeight > 0 ? scaleHeight : qRound(width * page.height() / page.width());
    // Checked after the missing side is known, since that one can be too large as well, or round
    // to 0: width 1 on a page more than twice as wide as high leaves no height.
    if (width > Largest || height > Largest || height < 1)
        return E_INVALIDARG;
    // A filter wins over the extension of the file name. It may start with a dot: ".png" counts as
    // "png".
    QString format = filterName && *filterName ? bstrToQString(filterName) : QFileInfo(path).suffix();
    if (format.startsWith(QLatin1Char('.')))
        format.remove(0, 1);
    if (!canWritePicture(format))
        return IoNoAcceptor;
    // Stays until the function returns, so it covers both drawing and writing. The local page
    // hides the method, hence this->.
    const FileForOthers forOthers(this->page().document());
    QBuffer picture;
    picture.open(QIODevice::WriteOnly);
    // The file is written only once the whole picture exists in memory, so a slide that can't be
    // drawn doesn't touch the path.
    return KDrawUtil4IO(own).write(&picture, format, { width, height }) ? writeWholeFile(path, picture.data()) : E_FAIL;
}
