/*
 * Builds default masters, layouts and a whole blank presentation by having a separately loaded
 * reader module parse template files. For single objects, one parameter block carries the request:
 * which kind, which file, and the presentation, owner or index it belongs to. The reader puts the
 * result into the presentation rather than returning it, so the callers look it up there
 * afterwards. Masters take two reads in a fixed order, first the master and then the theme,
 * because the theme needs the master as its target. Layouts take one read, then get their name and
 * the header and footer texts of their master.
 */
#include "vyn/model/document/object_creator.h"

#include "core/base/filter_medium.h"
#include "core/base/module_loader.h"
#include "core/base/strings.h"
#include "core/runtime/dirs.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/layouts/header_footer_placeholders.h"
#include "vyn/model/layouts/layout_names.h"
#include "vyn/model/records/hand_out.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/handout_master.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/master_visitor.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_lookup.h"

using zbase::tv_stdptr;
using Param = CreateVynObjectParam;

static QString defaultObjectFile(const char *name)
{
    return zrt::i18n::getLongFilePath(QStringLiteral("templates/Vyn Default Object/") + QLatin1String(name), QString());
}

// Function is the plain function type, not a pointer, and must match the module's export exactly,
// since the name lookup can't check it. Null covers both a module that didn't load and, through
// resolve, a name that wasn't found.
template <class Function>
static Function *readerEntry(const char *name)
{
    KModule reader(QStringLiteral("pptxrw"));
    return reader.load() ? reader.resolve<Function>(name) : nullptr;
}

// Overwrites only the kind and the path, so a caller can use the same param for a second read
// while its presentation, index and targets stay as set.
static HRESULT readObject(Param &param, int kind, const char *file)
{
    auto *read = readerEntry<HRESULT(Param *)>("readVynObjectFromXml");
    if (!read)
        return E_FAIL;
    param.objectKind = kind;
    param.path = defaultObjectFile(file);
    return read(&param);
}

HRESULT KVynObjectCreator::newDefaultBlankDocument(IPresentation *presentation)
{
    constexpr uint32_t PresentationFile = 0xFFF00001;
    auto *read = readerEntry<HRESULT(uint32_t, const tagFILTERMEDIUM *, IUnknown *, ZVALUE, int)>("readDesignFile");
    if (!read)
        return E_FAIL;
    tagFILTERMEDIUM file;
    file.kind = MediumFile;
    file.name = bstrFrom(zrt::i18n::getLongFilePath(QStringLiteral("templates/newfile.pptx"), QString()));
    // Lives until the read below has returned, so the medium stays valid for the whole call.
    const KFilterMediumGuardian guardian(file);
    return read(PresentationFile, &file, presentation, 0, 0);
}

HRESULT KVynObjectCreator::defaultSlideMaster(IPresentation *presentation, IMaster **out)
{
    Param param;
    param.presentation = presentation;
    param.index = 0;
    HRESULT hr = readObject(param, Param::SlideMaster, "slideMaster.xml");
    if (FAILED(hr))
        return hr;
    // The master was requested at index 0, so it is fetched from there; the theme read then finds
    // its target in param.
    param.master = presentation->designs()->masterItem(0);
    hr = readObject(param, Param::Theme, "theme.xml");
    return SUCCEEDED(hr) && out ? handOut(param.master, out, E_FAIL) : hr;
}

/// The master is no longer built when the presentation tells of changes again.
template <class Master>
static HRESULT readPageMaster(IPresentation *presentation, int kind, const char *file, Master *(IPresentation::*find)(),
    Master *Param::*target, Master **out)
{
    // The index keeps its default of -1 here: a presentation's notes or handout master is found
    // through its own getter, not by position.
    Param param;
    param.presentation = presentation;
    presentation->beginUpdateScope();
    HRESULT hr = readObject(param, kind, file);
    Master *master = (presentation->*find)();
    // A reader that reports success without leaving a master behind counts as a failure, which
    // also keeps the theme from being read without a target.
    if (SUCCEEDED(hr))
        hr = master ? S_OK : E_FAIL;
    if (SUCCEEDED(hr)) {
        param.*target = master;
        hr = readObject(param, Param::Theme, "theme.xml");
    }
    // Reached on failures too, as nothing above returns early; a return added in between would
    // leave the update scope open.
    presentation->endUpdateScope();
    return SUCCEEDED(hr) && out ? handOut(master, out) : hr;
}

HRESULT KVynObjectCreator::newDefaultNotesMaster(IPresentation *presentation, INotesMaster **out)
{
    // The two member pointers must name the same kind of master: one finds it after the first
    // read, the other tells the theme read where to go.
    return readPageMaster(presentation, Param::NotesMaster, "notesMaster.xml", &IPresentation::notesMaster,
        &Param::notesMaster, out);
}

HRESULT KVynObjectCreator::newDefaultHandoutMaster(IPresentation *presentation, IHandoutMaster **out)
{
    return readPageMaster(presentation, Param::HandoutMaster, "handoutMaster.xml", &IPresentation::handoutMaster,
        &Param::handoutMaster, out);
}

HRESULT KVynObjectCreator::newDefaultSlideLayout(IMaster *master, int position, int type, ISlideLayout **out)
{
    // By layout type, from 1.
    static constexpr const char *files[] = { "TitleLayout", "TextLayout", "TwoColumnTextLayout", "TableLayout",
        "TextAndChartLayout", "ChartAndTextLayout", "OrgchartLayout", "ChartLayout", "TextAndClipartLayout",
        "ClipartAndTextLayout", "TitleOnlyLayout", "BlankLayout", "TextAndObjectLayout", "ObjectAndTextLayout",
        "LargeObjectLayout", "ObjectLayout", "TextAndMediaClipLayout", "MediaClipAndTextLayout", "ObjectOverTextLayout",
        "TextOverObjectLayout", "TextAndTwoObjectsLayout", "TwoObjectsAndTextLayout", "TwoObjectsOverTextLayout",
        "FourObjectsLayout", "VerticalTextLayout", "ClipArtAndVerticalTextLayout", "VerticalTitleAndTextLayout",
        "VerticalTitleAndTextOverChart", "TwoObjectsLayout", "ObjectAndTwoObjectsLayout", "TwoObjectsAndObjectLayout",
        "CustomLayout", "SectionHeaderLayout", "ComparisonLayout", "ContentWithCaptionLayout",
        "PictureWithCaptionLayout" };
    constexpr int count = sizeof files / sizeof *files;
    // Comes before the master is used and before files is indexed with type - 1. Type 12, for
    // example, takes files[11] and so reads "Slide Layout/BlankLayout.xml"; 0 and 37 are refused.
    if (!master || type < 1 || type > count)
        return E_INVALIDARG;
    Param param;
    param.presentation = master->getPresentation();
    param.master = master;
    // From a position among this master's layouts to an index among those of all masters. The
    // reader inserts by it and the lookup below uses the same value, so it must not be recomputed
    // in between.
    param.index = changeLayoutApiPosToContainerIndex(master, position);
    const std::string file = std::string("Slide Layout/") + files[type - 1] + ".xml";
    const HRESULT hr = readObject(param, Param::SlideLayout, file.c_str());
    SlideLayer *made = SUCCEEDED(hr) ? master->getPresentation()->documentLayer()->getSlide(CategoryLayout, param.index) : nullptr;
    // Keeps the reader's own error if there is one; success without a layout at that index becomes
    // E_FAIL.
    if (!made)
        return FAILED(hr) ? hr : E_FAIL;
    auto *layout = static_cast<ISlideLayout *>(made->getSlide());
    const QString name = layoutTypeName(type);
    // A type without a name leaves the layout's name as it is.
    if (!name.isEmpty())
        layout->setName(wstr(name));
    for (const VynIndividualShape *source : GetHeadersFooters(master)) {
        // Matched by placeholder type; what the layout has no counterpart for is skipped, not
        // added.
        if (VynIndividualShape *target = GetPlaceholderShape(layout, source->placeholderType()))
            copyPlaceholderText(source, target);
    }
    // Without one on the master they would have no place.
    for (const PlaceholderType each : { PlaceholderDate, PlaceholderFooter, PlaceholderSlideNumber }) {
        // If the master has a date but neither footer nor slide number, the layout keeps its date
        // and loses the other two.
        VynIndividualShape *target = GetPlaceholderShape(layout, each);
        if (target && !GetPlaceholderShape(master, each))
            layout->getShapeTree()->RemoveShape(target);
    }
    return out ? handOut(layout, out) : S_OK;
}
