/*
 * Answers for the settings, records and session objects of a presentation. Values that belong to
 * the saved content go to one of two records, the root data in m_data or the one behind
 * document(), while session state sits in plain members. Guarded setters ask canEdit() first and
 * leave everything as it was when refused. Getters with an out-parameter pass through handOut,
 * whose last argument, where given, is the answer for an object that is not there. Some objects
 * are made only when first asked for, so a getter may create and store something.
 */
#include "vyn/model/document/presentation_operations.h"

#include "core/base/answer.h"
#include "core/base/com_object.h"
#include "core/base/storage.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/mru_colors.h"
#include "core/drawing/shape_prop_table.h"
#include "core/markup/document_passwords.h"
#include "core/runtime/document_properties.h"
#include "core/store/raw_parts.h"
#include "core/text/font_table.h"
#include "core/text/text_frame.h"
#include "core/text/text_styles.h"
#include "vyn/model/design/default_themes.h"
#include "vyn/model/design/theme.h"
#include "vyn/model/document/macros.h"
#include "vyn/model/document/object_creator.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/records/comment_authors.h"
#include "vyn/model/records/hand_out.h"
#include "vyn/model/records/hyperlinks.h"
#include "vyn/model/records/print_options.h"
#include "vyn/model/records/sections.h"
#include "vyn/model/records/slide_show_settings.h"
#include "vyn/model/slides/handout_master.h"
#include "vyn/model/slides/master_kinds.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/text/embedded_font_collector.h"
#include "vyn/model/text/slide_text_filter.h"

#include <algorithm>
#include <cmath>

using zbase::adoptPtr;
using zbase::KComObject;
using zbase::tv_stdptr;
using Data = DKPresentationData;

// --- Records

HRESULT KPresentation::setData(int property, int value, Guard guard)
{
    // With Guarded the refusal comes before the record is touched; Unguarded never asks canEdit(),
    // so such a value can be written at any time.
    return guard == Guarded && !canEdit() ? E_ACCESSDENIED : m_data->setIntProperty(property, value);
}

static int toThousandths(float value)
{
    // Rounds to the nearest whole number instead of cutting off: 0.29f is slightly below 0.29 and
    // gives 289.99999, which is stored as 290, where a plain cast would store 289.
    return static_cast<int>(std::lround(static_cast<double>(value) * 1000));
}

HRESULT KPresentation::getGridDistance(float *out)
{
    // The record holds thousandths as an integer, so a stored 290 comes back as 0.29.
    return answer(out, static_cast<float>(m_data->intProperty(Data::GridDistance)) / 1000);
}
HRESULT KPresentation::setGridDistance(float distance)
{
    return setData(Data::GridDistance, toThousandths(distance), Guarded);
}
float KPresentation::getValue9Thousandths()
{
    return static_cast<float>(m_data->intProperty(Data::Value9)) / 1000;
}
HRESULT KPresentation::setValue9Thousandths(float value)
{
    return setData(Data::Value9, toThousandths(value), Unguarded);
}
HRESULT KPresentation::getModelChangedFlag(int *out)
{
    return answer(out, m_data->intProperty(Data::ModelChanged));
}
HRESULT KPresentation::setModelChangedFlag(int value)
{
    return setData(Data::ModelChanged, value, Guarded);
}
HRESULT KPresentation::getDefaultTableStyle(int *out)
{
    return answer(out, m_data->intProperty(Data::DefaultTableStyle));
}
HRESULT KPresentation::setDefaultTableStyle(int index)
{
    return setData(Data::DefaultTableStyle, index, Guarded);
}

// Reads by any property number without a check, unlike setDataValue, which accepts only the
// numbers it lists.
int KPresentation::getDataValue(int number)
{
    return m_data->intProperty(number);
}

HRESULT KPresentation::setDataValue(int number, int value)
{
    // The two groups differ only in whether canEdit() is asked. A number in neither group gets
    // E_INVALIDARG and nothing is written, so a new property must be entered in one of them before
    // it can be set here.
    switch (number) {
    case Data::Value5:
    case Data::Value14:
    case Data::Value15:
        return setData(number, value, Guarded);
    case Data::Value7:
    case Data::Value10:
    case Data::Value12:
    case Data::Value13:
        return setData(number, value, Unguarded);
    default:
        return E_INVALIDARG;
    }
}

int KPresentation::getDataFlag(int bit)
{
    // The shift binds tighter than the mask. With flags 0x48, bit 3 gives 9 & 1, which is 1, and
    // bit 4 gives 4 & 1, which is 0.
    return m_data->intProperty(Data::Flags) >> bit & 1;
}

HRESULT KPresentation::setDataFlag(int bit, int on)
{
    const int flags = m_data->intProperty(Data::Flags);
    // All flags share one integer, so the old value is read first and written back with one bit
    // changed. From 0x48, switching bit 4 on gives 0x58 and switching bit 3 off gives 0x40.
    return setData(Data::Flags, on ? flags | 1 << bit : flags & ~(1 << bit), Unguarded);
}

// The text is borrowed from the record; the caller does not free it.
const WCHAR *KPresentation::getDataText11()
{
    return m_data->textProperty(Data::Text11);
}
HRESULT KPresentation::setDataText11(const WCHAR *text)
{
    return m_data->setTextProperty(Data::Text11, text);
}

// --- What belongs to the document as a whole

int KPresentation::headerFooterOnTitleSlide()
{
    return document()->intProperty(DKDocument::HeaderFooterOnTitleSlide);
}
HRESULT KPresentation::setHeaderFooterOnTitleSlide(int show)
{
    return document()->setIntProperty(DKDocument::HeaderFooterOnTitleSlide, show);
}
HRESULT KPresentation::getFontTable(IKFontTable **out)
{
    return handOut(document()->objectProperty<IKFontTable>(DKDocument::FontTable), out);
}
HRESULT KPresentation::getPictureBullets(IKPicBulletMgr **out)
{
    return handOut(document()->objectProperty<IKPicBulletMgr>(DKDocument::PictureBullets), out);
}
int KPresentation::getDefaultLanguage()
{
    return document()->intProperty(DKDocument::DefaultLanguage);
}
HRESULT KPresentation::setDefaultLanguage(int language)
{
    return document()->setIntProperty(DKDocument::DefaultLanguage, language);
}
int KPresentation::getEastAsianLanguage()
{
    return document()->intProperty(DKDocument::EastAsianLanguage);
}
HRESULT KPresentation::setEastAsianLanguage(int language)
{
    return document()->setIntProperty(DKDocument::EastAsianLanguage, language);
}
HRESULT KPresentation::getTextFilter(IKTextFilter **out)
{
    return handOut(m_textFilter.get(), out);
}
const WCHAR *KPresentation::getNoBreakBefore()
{
    return document()->textProperty(DKDocument::NoBreakBefore);
}
HRESULT KPresentation::setNoBreakBefore(const WCHAR *characters)
{
    return document()->setTextProperty(DKDocument::NoBreakBefore, characters);
}
const WCHAR *KPresentation::getNoBreakAfter()
{
    return document()->textProperty(DKDocument::NoBreakAfter);
}
HRESULT KPresentation::setNoBreakAfter(const WCHAR *characters)
{
    return document()->setTextProperty(DKDocument::NoBreakAfter, characters);
}
HRESULT KPresentation::setDocumentEventHost(IUnknown *host)
{
    return document()->setObjectProperty(DKDocument::EventHost, host);
}
HRESULT KPresentation::hyperlinkManager(IKHyperlinkMgr **out)
{
    // A missing manager is answered with E_FAIL.
    return handOut(document()->objectProperty<IKHyperlinkMgr>(DKDocument::HyperlinkManager), out, E_FAIL);
}
HRESULT KPresentation::setDocumentPart17(IUnknown *part)
{
    return canEdit() ? document()->setObjectProperty(DKDocument::Part17, part) : E_ACCESSDENIED;
}

HRESULT KPresentation::createTextInShapeStyles(IKTextInShapeStyles **out)
{
    if (!out)
        return E_INVALIDARG;
    // The object is handed over before it is set up, so the caller holds a reference even when
    // CreateInShape fails, and must look at the result as well as the pointer.
    auto *styles = KComObject<KTextInShapeStyles>::create();
    *out = styles;
    return styles->CreateInShape(m_layer.get(), 0, 0);
}

// The kind is ignored. Each call makes new styles that take the place of the document's earlier
// ones; with a null out they are only stored.
HRESULT KPresentation::createDefaultTextStyles(IKTextInShapeStyles **out, int)
{
    tv_stdptr<IKTextInShapeStyles> styles;
    const HRESULT hr = createTextInShapeStyles(styles.put());
    document()->setObjectProperty(DKDocument::DefaultTextStyles, styles.get());
    return out ? handOut(styles.get(), out) : hr;
}

HRESULT KPresentation::getDefaultTextStyles(IKTextInShapeStyles **out)
{
    return handOut(document()->objectProperty<IKTextInShapeStyles>(DKDocument::DefaultTextStyles), out);
}

HRESULT KPresentation::getSlideShowSettings(ISlideShowSettings **out)
{
    return handOut(document()->objectProperty<ISlideShowSettings>(DKDocument::SlideShowSettings), out);
}

HRESULT KPresentation::createSlideShowSettings(ISlideShowSettings **out)
{
    // Checked first, so that a call with a null out neither creates a record nor replaces the
    // present settings.
    if (!out)
        return E_INVALIDARG;
    tv_stdptr<DKSlideShowSettings> settings;
    const HRESULT hr = zav::createAtom(document(), settings.put());
    if (FAILED(hr))
        return hr;
    // Stored as the same interface that getSlideShowSettings reads back, because the address of a
    // base may differ from that of the object. Settings from an earlier call are replaced.
    document()->setObjectProperty(DKDocument::SlideShowSettings, static_cast<ISlideShowSettings *>(settings.get()));
    return handOut<ISlideShowSettings>(settings.get(), out);
}

// Unlike the slide show settings, the new record is not entered in a property of the document; the
// caller decides where it goes.
HRESULT KPresentation::createActionSettings(IKActionSettingsImpl **out)
{
    if (!out)
        return E_INVALIDARG;
    DKActionSettings *settings = nullptr;
    const HRESULT hr = zav::createAtom(document(), &settings);
    *out = settings;
    return hr;
}

HRESULT KPresentation::getCommentAuthors(ICommentAuthors **out)
{
    return handOut(m_data->objectProperty<ICommentAuthors>(Data::CommentAuthors), out);
}

HRESULT KPresentation::getSections(ISections **out)
{
    if (!m_sectionsEnabled)
        return handOut(fakeSections(), out);
    // The first call with sections switched on creates the list and stores it in the root record,
    // so this getter can change the document's data. Later calls find the stored list.
    if (!m_data->objectProperty<ISections>(Data::Sections)) {
        tv_stdptr<KSections> sections;
        const HRESULT hr = zav::createAtom(m_data.get(), sections.put(), this);
        if (FAILED(hr))
            return hr;
        m_data->setObjectProperty(Data::Sections, static_cast<ISections *>(sections.get()));
    }
    return handOut(m_data->objectProperty<ISections>(Data::Sections), out);
}

HRESULT KPresentation::setSectionsEnabled(int enabled)
{
    // Only the switch changes. Sections already in the record stay there and show up again once
    // the switch is back on.
    return answer(&m_sectionsEnabled, enabled);
}

HRESULT KPresentation::setTags(IKTags *tags)
{
    return canEdit() ? m_data->setObjectProperty(Data::Tags, tags) : E_ACCESSDENIED;
}

HRESULT KPresentation::getTags(IKTags **out, int create)
{
    // E_FAIL marks exactly the case that no tags are stored. A null out ends in another error and
    // returns below, so the creating part can rely on out.
    const HRESULT hr = handOut(m_data->objectProperty<IKTags>(Data::Tags), out, E_FAIL);
    if (hr != E_FAIL || !create)
        return hr;
    const HRESULT made = _Dg_CreateTags(getGlobalData(), out);
    // Storing goes through the guarded setter, so creating tags ends with E_ACCESSDENIED while the
    // document may not be changed.
    return SUCCEEDED(made) ? setTags(*out) : made;
}

// --- Drawings and themes

HRESULT KPresentation::getDrawingDataManager(IKDrawingDataMgr **out)
{
    return handOut(m_data->objectProperty<IKDrawingDataMgr>(Data::DrawingDataManager), out);
}

HRESULT KPresentation::setDrawingDataManager(IKDrawingDataMgr *manager)
{
    // The default look is set before the manager is stored. A null manager skips the defaults and
    // is stored as it is.
    if (manager) {
        // Colours 4 and up: places of an old colour scheme.
        using namespace drawing;
        zav::KPropertyBagRef look(getDefaultShapePropTable());
        look.set(PropFillColor, 0x80004);
        look.set(PropFillBackColor, 0x80000);
        look.set(PropFillKind, OldFillSolid);
        look.set(PropLineCompound, 256);
        look.set(PropLineDash, 0);
        look.set(PropLineColor, 0x80001);
        look.set(PropShadowColor, 0x80002);
        manager->setDefaultProperties(look.get());
    }
    return m_data->setObjectProperty(Data::DrawingDataManager, manager);
}

HRESULT KPresentation::getMruColors(IKMruColors **out)
{
    // S_OK for a missing list: before createMruColors has run, callers get success and a null
    // pointer, so they must test the pointer.
    return handOut(m_mruColors.get(), out, S_OK);
}

HRESULT KPresentation::createMruColors(IKMruColors **out)
{
    // Each call starts an empty list and lets go of the previous one; adoptPtr takes over the
    // reference that comes with the new object.
    m_mruColors = adoptPtr<IKMruColors>(KComObject<drawing::KMruColors>::create());
    return handOut(m_mruColors.get(), out);
}

HRESULT KPresentation::createTheme(ITheme **out)
{
    // The theme is not attached to anything here; its one reference goes to the caller.
    return answer(out, KComObject<KTheme>::create());
}

// --- Masters of printed pages

// The document's containers hold them, so that undo finds them there, too.
IHandoutMaster *KPresentation::handoutMaster()
{
    // Only the first entry of the category counts. The cast below is unchecked and relies on this
    // category holding nothing but handout masters; notesMaster() relies on the same for its own.
    const SlideLayer *master = getSlide(CategoryHandoutMaster, 0);
    return master ? static_cast<IHandoutMaster *>(master->getSlide()) : nullptr;
}

INotesMaster *KPresentation::notesMaster()
{
    const SlideLayer *master = getSlide(CategoryNotesMaster, 0);
    return master ? static_cast<INotesMaster *>(master->getSlide()) : nullptr;
}

HRESULT KPresentation::getHandoutMaster(IHandoutMaster **out)
{
    return handOut(handoutMaster(), out, E_FAIL);
}

HRESULT KPresentation::getNotesMaster(INotesMaster **out)
{
    return handOut(notesMaster(), out);
}

// Shared by both kinds of page master, which differ only in the create function passed in. With
// defaultTheme the master also gets a theme and colour mapping; without it, the caller has to
// supply them.
template <class Master>
static HRESULT createPageMaster(KPresentation *document, HRESULT (*create)(KPresentation *, Master **), Master **out,
    int defaultTheme)
{
    tv_stdptr<Master> master;
    const HRESULT hr = create(document, master.put());
    if (FAILED(hr))
        return hr;
    if (defaultTheme) {
        tv_stdptr<ITheme> theme;
        // A theme that can't be made is no reason to fail: the master stays, gets its colour
        // mapping and is still handed out.
        if (SUCCEEDED(CreateDefaultTheme(theme.put())))
            master->setTheme(theme.get());
        master->setSchemeColorMapping(new drawing::SchemeColorMapping(drawing::SchemeColorMapping::defaultMapping()));
    }
    return out ? handOut(master.get(), out) : S_OK;
}

HRESULT KPresentation::createHandoutMaster(IHandoutMaster **out, int defaultTheme)
{
    // A second master is refused with the same E_ACCESSDENIED as a locked document, so callers who
    // need to tell them apart must ask handoutMaster() first. The leading :: picks the free
    // function instead of this method.
    return canEdit() && !handoutMaster() ? createPageMaster(this, ::createHandoutMaster, out, defaultTheme) : E_ACCESSDENIED;
}

HRESULT KPresentation::createNotesMaster(INotesMaster **out, int defaultTheme)
{
    return canEdit() && !notesMaster() ? createPageMaster(this, ::createNotesMaster, out, defaultTheme) : E_ACCESSDENIED;
}

HRESULT KPresentation::newDefaultNotesMaster(INotesMaster **out)
{
    return KVynObjectCreator::newDefaultNotesMaster(this, out);
}

HRESULT KPresentation::newDefaultHandoutMaster(IHandoutMaster **out)
{
    return KVynObjectCreator::newDefaultHandoutMaster(this, out);
}

// --- Of the session

HRESULT KPresentation::getPrintOptions(IPrintOption **out)
{
    // Made on demand and kept in a member, not in a record, so every later call hands out the same
    // options.
    if (!m_printOptions)
        m_printOptions = adoptPtr<IPrintOption>(KComObject<KPrintOption>::create());
    return handOut(m_printOptions.get(), out);
}

HRESULT KPresentation::beginUpdateScope()
{
    ++m_updateScope;
    return S_OK;
}

HRESULT KPresentation::endUpdateScope()
{
    // Stops at 0, so that a surplus end does no harm later: at -1, the next begin would only bring
    // the count to 0 and its scope would not take effect.
    m_updateScope = std::max(m_updateScope - 1, 0);
    return S_OK;
}

IKDocumentProperties *KPresentation::documentProperties(int kind)
{
    // Custom properties use slot 1, further ones slot 2 and every other kind slot 0. It is a
    // reference so that the object created below lands in the member and is found again next time.
    tv_stdptr<IKDocumentProperties> &properties
        = m_properties[kind == CustomProperties ? 1 : kind == FurtherProperties ? 2 : 0];
    if (!properties)
        _zav_CreateDocumentproperties(nullptr, nullptr, kind, 0, properties.put());
    return properties.get();
}

HRESULT KPresentation::getCryptDocument(IUnknown **out)
{
    // Created on first request, so merely asking for the passwords object brings it into being.
    if (!m_cryptDocument)
        m_cryptDocument = zbase::adoptPtr<IUnknown>(createDocumentPasswords());
    return handOut(m_cryptDocument.get(), out, S_OK);
}
int KPresentation::hasVbaProject()
{
    // True for a storage set in this session as well as for macro parts kept from the file.
    return m_vbaStorage || !macroParts(this).isEmpty();
}
HRESULT KPresentation::getVBAStorage(IUnknown **out)
{
    // The project that the file brought along stays a part of it; whoever asks gets a copy.
    const std::vector<zav::RawParts::Part> &kept = getRecord()->rawParts().parts();
    const auto project = std::find_if(kept.begin(), kept.end(), [](const zav::RawParts::Part &part) { return part.name.endsWith(QLatin1String("/vbaProject")); });
    tv_stdptr<IStorage> storage;
    // A storage set through setVBAStorage wins, and the kept project is then not opened. Otherwise
    // its bytes are opened anew on each call, so two callers do not share a storage. With neither,
    // the answer is S_OK and null.
    if (!m_vbaStorage && project != kept.end() && project->bytes)
        openStorageBytes(project->bytes->read(), storage.put());
    return handOut(storage ? static_cast<IUnknown *>(storage.get()) : m_vbaStorage.get(), out, S_OK);
}
HRESULT KPresentation::setVBAStorage(IUnknown *storage)
{
    // Setting null brings getVBAStorage back to the project kept from the file, if there is one.
    return canEdit() ? answer(&m_vbaStorage, storage) : E_ACCESSDENIED;
}
HRESULT KPresentation::setGuideLines(int which, IUnknown *guides)
{
    // Any value other than 0 means the second collection, so 5 picks index 1 and the index can't
    // leave the array.
    return answer(&m_guideLines[which != 0], guides);
}
HRESULT KPresentation::getGuideLines(int which, IUnknown **out)
{
    return handOut(m_guideLines[which != 0].get(), out, S_OK);
}
HRESULT KPresentation::setAttachedObject(IUnknown *object)
{
    return answer(&m_attachedObject, object);
}
HRESULT KPresentation::getMathSettings(IUnknown **out)
{
    return handOut(m_mathSettings.get(), out, S_OK);
}
HRESULT KPresentation::setMathSettings(IUnknown *settings)
{
    return answer(&m_mathSettings, settings);
}

HRESULT KPresentation::removeSlideLayer(ISlideBase *slide)
{
    return removeSlide(slide->getSlideLayer());
}

IKDataLayer *KPresentation::getDataLayer()
{
    return m_layer.get();
}

HRESULT KPresentation::appendNumber(int number)
{
    // Numbers are kept in the order of the calls, duplicates included.
    m_numbers.push_back(number);
    return S_OK;
}

HRESULT KPresentation::appendTempFile(const QString &path)
{
    // Only notes the path; the file itself is not touched here.
    m_tempFiles.append(path);
    return S_OK;
}

int KPresentation::embedFonts()
{
    tv_stdptr<IKFontTable> table;
    getFontTable(table.put());
    const auto *fonts = dynamic_cast<KFontTable *>(table.get());
    // An explicit setting other than 0 wins. With 0, fonts borrowed in the table turn the answer
    // into OnlyBroughtFonts; without any, it stays 0. The cast gives null for a missing table or
    // another implementation, and then the plain setting counts.
    return m_embedFonts || !fonts || !fonts->hasBorrowed() ? m_embedFonts : OnlyBroughtFonts;
}
HRESULT KPresentation::setEmbedFonts(int embed)
{
    tv_stdptr<IKFontTable> table;
    getFontTable(table.put());
    // Borrowed fonts are settled before the new value is kept, because as long as the table
    // reports any, embedFonts() answers OnlyBroughtFonts even after an explicit 0.
    if (auto *fonts = dynamic_cast<KFontTable *>(table.get()))
        fonts->settleBorrowed();
    return answer(&m_embedFonts, embed);
}
HRESULT KPresentation::setEmbedUsedCharactersOnly(int only)
{
    return answer(&m_embedUsedOnly, only);
}

static bool isStoredName(char name)
{
    // Keeps the array index in range: 'A' becomes 0 and 'F' becomes 5. Lower-case letters are
    // refused.
    return name >= 'A' && name <= 'F';
}

int KPresentation::getStoredValue(char name)
{
    // An unknown name gives 0, which can't be told from a stored 0.
    return isStoredName(name) ? m_storedValues[name - 'A'] : 0;
}
HRESULT KPresentation::setStoredValue(char name, int value)
{
    // The name is tested before it serves as an index. A 0 for F is refused with E_INVALIDARG and
    // the earlier value stays.
    return isStoredName(name) && (name != 'F' || value) ? answer(&m_storedValues[name - 'A'], value) : E_INVALIDARG;
}
int KPresentation::getStoredFlag(int number)
{
    // Flags count from 1 but the array from 0, so flag 4 is at index 3; numbers outside 1 to 4
    // read as 0, while setStoredFlag refuses them.
    return number >= 1 && number <= 4 ? m_storedFlags[number - 1] : 0;
}
HRESULT KPresentation::setStoredFlag(int number, int value)
{
    return number >= 1 && number <= 4 ? answer(&m_storedFlags[number - 1], value) : E_INVALIDARG;
}
