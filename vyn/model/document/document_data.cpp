/*
 * Sets up the records at the root of a presentation and hands out the numbers of its slides. The
 * constructors pass a constant schema with simple defaults to the base class; initAtom then adds
 * what a table can't hold, such as child objects, or replaces defaults. Slide ids come from
 * counters that registerNumber pushes up when a slide brings its own number, so allocateId has to
 * come after it to stay clear of that number.
 */
#include "vyn/model/document/document_data.h"

#include "core/base/com_object.h"
#include "core/base/ptr.h"
#include "core/runtime/dirs.h"
#include "core/runtime/texts.h"
#include "core/store/transaction_tool.h"
#include "vyn/model/records/hyperlinks.h"
#include "vyn/model/records/picture_bullets.h"
#include "vyn/model/shapes/client_anchors.h"
#include "vyn/model/text/font_table.h"

#include <algorithm>
#include <utility>

using zbase::adoptPtr;
using zbase::KComObject;
using zbase::tv_stdptr;

static constexpr int ChineseLanguage = 2052, JapaneseLanguage = 1041;

// The low digits of the first number in each entry follow the Property enum of the class, so table
// and enum must change together. Flags starts as 131, which is 128 + 2 + 1: bits 7 and 0 are set,
// so comments show and shapes snap to the grid.
static constexpr KPropertyEntry kPresentation[] = { { 0xE0000000, 113398 }, { 0xA0000001, 0 }, { 0xA0000002, 0 },
    { 0xB0000003, 0 }, { 0xE0000004, 1 }, { 0xE0000005, 0 }, { 0xA0000006, 0 }, { 0xE0000007, 1 }, { 0xE0000008, 131 },
    { 0xE0000009, 500 }, { 0xE000000A, 1 }, { 0xF000000B, 0 }, { 0xE000000C, 1 }, { 0xE000000D, 1 }, { 0xE000000E, 1 },
    { 0xE000000F, 0 }, { 0xE0000010, 43 }, { 0xA0000011, 0 }, { 0xB0000012, 0 } };
// Both languages start as Chinese; initAtom may replace the East Asian one.
static constexpr KPropertyEntry kDocument[] = { { 0x00000000, 0 }, { 0xA0000001, 0 }, { 0xB0000002, 0 },
    { 0xB0000003, 0 }, { 0xA0000004, 0 }, { 0xB0000005, 0 }, { 0xB0000006, 0 }, { 0xB0000007, 0 }, { 0xB0000008, 0 },
    { 0xB0000009, 0 }, { 0xE000000A, ChineseLanguage }, { 0xE000000B, 1 }, { 0xB000000C, 0 }, { 0xF000000D, 0 },
    { 0xF000000E, 0 }, { 0xB000000F, 0 }, { 0xB0000010, 0 }, { 0xB0000011, 0 }, { 0xB0000012, 0 }, { 0xA0000013, 0 },
    { 0xB0000014, 0 }, { 0xB0000015, 0 }, { 0xE0000016, ChineseLanguage } };
// The sizes are 0 only until initAtom writes the real ones.
static constexpr KPropertyEntry kPageSetup[] = { { 0xE0000000, 0 }, { 0xE0000001, 0 }, { 0xE0000002, 0 },
    { 0xE0000003, 0 }, { 0x00000004, 0 }, { 0x00000005, 0 }, { 0xE0000006, 1 }, { 0xE0000007, 0 }, { 0xE0000008, 0 },
    { 0xE0000009, 0 }, { 0xE000000A, 0 } };
// As many entries as INormalView::ValueCount says; getValue and setValue use their index directly
// as the property.
static constexpr KPropertyEntry kNormalView[] = { { 0xE0000000, 1 }, { 0xE0000001, 1 }, { 0xE0000002, 0 },
    { 0xE0000003, 1 }, { 0xE0000004, 0 }, { 0xE0000005, 1 }, { 0xE0000006, 15620 }, { 0xE0000007, 1 },
    { 0xE0000008, 94660 } };

static constexpr KPropertySchema kPresentationSchema = makeSchema(kPresentation);
static constexpr KPropertySchema kDocumentSchema = makeSchema(kDocument);
static constexpr KPropertySchema kPageSetupSchema = makeSchema(kPageSetup);
static constexpr KPropertySchema kNormalViewSchema = makeSchema(kNormalView);

DKPresentationData::DKPresentationData()
    : KDTDAtom(kPresentationSchema)
{
}

// --- The document record

DKDocument::DKDocument()
    : KDTDAtom(kDocumentSchema)
{
}

static tv_stdptr<IKFontTable> createDefaultFontTable()
{
    tv_stdptr<IKFontTable> table;
    createFontTable(table.put());
    const struct {
        QString name;
        uint8_t pitchAndFamily, charSet;
    } fonts[] = { { QStringLiteral("Arial"), 0x22, 0 },
        { zrt::l10n::getString(QStringLiteral("DEFAULT_FAREAST_FONT"), {}, QStringLiteral("vyn")), 0x20, 134 },
        { QStringLiteral("Wingdings"), 0x20, 2 } };
    for (const auto &font : fonts) {
        // The translation may give no name for the East Asian font. The table then starts with the
        // other two.
        if (font.name.isEmpty())
            continue;
        TxFontFamilyName family(font.name, font.charSet);
        family.pitchAndFamily = font.pitchAndFamily;
        family.flags = 1;
        int index = 0;
        table->Add(family, &index);
    }
    return table;
}

/// Null when the child can't be made.
template <class T>
static tv_stdptr<T> createChild(zav::KDTDAtom *parent)
{
    tv_stdptr<T> child;
    zav::createAtom(parent, child.put());
    return child;
}

HRESULT DKDocument::initAtom()
{
    // A child that couldn't be made is stored as null, and S_OK is returned all the same. The
    // temporary pointers let go of their objects at the end of each statement.
    setObjectProperty(PageSetup, createChild<DKPageSetup>(this).get());
    setObjectProperty(SlideAnchor,
        static_cast<IKClientAnchor *>(adoptPtr(KComObject<KNormalAnchorImpl>::create(this)).get()));
    setObjectProperty(PictureBullets, static_cast<IKPicBulletMgr *>(adoptPtr(KComObject<KPicBulletMgr>::create()).get()));
    setObjectProperty(FontTable, createDefaultFontTable().get());
    setObjectProperty(HyperlinkManager, static_cast<IKHyperlinkMgr *>(createChild<DKHyperlinkMgr>(this).get()));
    // Any other language keeps the Chinese default of the table. DefaultLanguage stays Chinese
    // even under Japanese.
    if (_zav_GetCurrentLanguage() == JapaneseLanguage)
        setIntProperty(EastAsianLanguage, JapaneseLanguage);
    return S_OK;
}

// --- Page setup

DKPageSetup::DKPageSetup()
    : KDTDAtom(kPageSetupSchema)
{
}

HRESULT DKPageSetup::initAtom()
{
    // In twips, 1440 to the inch: the slide is 19200 / 1440 = 13.33 by 7.5 inches, which is 16:9.
    // The printed page is A4 upright, and so are the notes, as alignPrintedPage wants it.
    static constexpr struct {
        Property property;
        int value;
    } defaults[] = { { FirstSlideNumber, 1 }, { SlideSizeKind, 101 }, { SlideWidth, 19200 }, { SlideHeight, 10800 },
        { NotesWidth, 11188 }, { NotesHeight, 16118 }, { PageWidth, 11906 }, { PageHeight, 16838 } };
    for (const auto &entry : defaults)
        setIntProperty(entry.property, entry.value);
    return S_OK;
}

void DKPageSetup::alignPrintedPage()
{
    const int width = intProperty(PageWidth), height = intProperty(PageHeight);
    // Compares only which side is longer. Notes of 16118 x 11188 with a page of 11906 x 16838 give
    // false and true, so the page becomes 16838 x 11906. A square counts as lying.
    if ((intProperty(NotesWidth) < intProperty(NotesHeight)) == (width < height))
        return;
    setIntProperty(PageWidth, height);
    setIntProperty(PageHeight, width);
}

// --- Slide ids

/// Masters and layouts share a counter, and so do notes pages with the notes text view, and all others.
static size_t counterOf(int category)
{
    // The results index the four counters in Numbers; one more group needs a longer array there.
    switch (category) {
    case CategoryMaster:
    case CategoryLayout:
        return 0;
    case CategorySlide:
        return 1;
    case CategoryNotesPage:
    case CategoryNotesText:
        return 2;
    default:
        return 3;
    }
}

uint32_t DKSlideIdMgr::allocateId(int category)
{
    // The returning id is forgotten by this call even when its category doesn't fit, so reuse()
    // must come right before the allocation that it is meant for. 0 means that none returns. The
    // counter stays as it is.
    if (const int id = std::exchange(m_returning, 0); id && slideCategoryOf(id) == category)
        return static_cast<uint32_t>(id);
    // Takes the number, then counts on: the first new slide gets 256, the next 257.
    const int number = (*m_next)[counterOf(category)]++;
    return static_cast<uint32_t>(makeSlideId(category, static_cast<uint32_t>(number)));
}

void DKSlideIdMgr::registerNumber(int category, int number)
{
    int &next = (*m_next)[counterOf(category)];
    // With 257 next, a slide numbered 300 moves the counter to 301, while one numbered 100 leaves
    // it at 257.
    next = std::max(next, number + 1);
}

// --- Normal view

KNormalView::KNormalView(bool fresh)
    : KDTDAtom(kNormalViewSchema)
    , m_isNew(fresh)
{
}

HRESULT KNormalView::setValue(int index, int value)
{
    constexpr int FromFile = 3; // the value that every file gives
    const HRESULT hr = setIntProperty(index, value);
    // Only this value ends the fresh state, whatever setIntProperty answered. Setting the others
    // leaves isNew() as it was.
    if (index == FromFile)
        m_isNew = 0;
    return hr;
}
