#pragma once
// The records at the root of a presentation.
#include "core/store/atom.h"
#include "vyn/model/slides/slide_data.h"
#include "vyn/model/slides/slide_id.h"

#include <array>
#include <memory>

/// The root record; everything that a file keeps hangs below it or below a slide.
class DKPresentationData : public zav::KDTDAtom, public DlAtomDataImpl<IKAtomData> {
public:
    enum Property {
        GridDistance, ///< thousandths of a twip
        Document, ///< DKDocument
        SlideIdManager, ///< DKSlideIdMgr
        DrawingDataManager, ///< IKDrawingDataMgr
        ModelChanged,
        Value5,
        CommentAuthors,
        Value7,
        Flags, ///< 16 bits
        Value9, ///< thousandths
        Value10,
        Text11,
        Value12,
        Value13,
        Value14,
        Value15,
        DefaultTableStyle, ///< index in the list of all table styles
        Sections,
        Tags
    };
    /// Bits of Flags.
    enum Flag { SnapsToGrid = 0, ShowsComments = 7 };

    DKPresentationData();
};

/// Whether the document may be changed: not while the first value is 0.
struct RightsPair {
    int32_t first = 2, second = 0;
};

/// What belongs to the document as a whole: page size, fonts, default text, links.
class DKDocument : public zav::KDTDAtom, public DlAtomDataImpl<IKAtomData> {
public:
    enum Property {
        Unused0,
        PageSetup, ///< DKPageSetup
        Unused2,
        Unused3,
        SlideShowSettings,
        SlideAnchor, ///< IKClientAnchor of slides, masters and layouts
        Unused6,
        PictureBullets,
        FontTable,
        Unused9,
        DefaultLanguage,
        HeaderFooterOnTitleSlide,
        DefaultTextStyles, ///< IKTextInShapeStyles
        NoBreakBefore, ///< characters that may not begin a line
        NoBreakAfter, ///< characters that may not end a line
        EventHost,
        Part16,
        Part17,
        Part18,
        HyperlinkManager,
        Part20,
        Unused21,
        EastAsianLanguage
    };

    DKDocument();
    /// Makes the children.
    HRESULT initAtom();

    /// False: operations on the structure answer E_ACCESSDENIED.
    bool canEdit() const { return rights.first != 0; }

    RightsPair rights;
};

/// Page sizes in twips.
class DKPageSetup : public zav::KDTDAtom, public DlAtomDataImpl<IKAtomData> {
public:
    enum Property {
        FirstSlideNumber,
        SlideSizeKind,
        SlideWidth,
        SlideHeight,
        Unused4,
        Unused5,
        Value6,
        NotesWidth,
        NotesHeight,
        PageWidth, ///< printed page
        PageHeight
    };

    DKPageSetup();
    HRESULT initAtom();

    /// A notes page was resized: turns the printed page when it lies the other way now.
    void alignPrintedPage();
};

/// Hands out slide ids. Numbers only grow, so that the id of a removed slide never means another one.
class DKSlideIdMgr : public zav::KDTDAtom, public DlAtomDataImpl<IKAtomData> {
public:
    uint32_t allocateId(int category);
    /// The next slide gets this id: one that was removed comes back.
    void reuse(int id) { m_returning = id; }
    /// A slide brings its number along: later ones lie above it.
    void registerNumber(int category, int number);

private:
    using Numbers = std::array<int, 4>;
    int m_returning = 0;
    std::shared_ptr<Numbers> m_next = std::make_shared<Numbers>(Numbers { 0, 256, 256, 0 }); ///< shared with the images for undo, which must not bring older ones back
};

/// Settings of the normal view.
struct INormalView : IUnknown {
    static constexpr int ValueCount = 9;

    /// 1 for settings that no file has given yet.
    virtual int isNew() = 0;
    virtual int getValue(int index) = 0;
    virtual HRESULT setValue(int index, int value) = 0;
};
Z_IID(INormalView, "D3A3D6BE-82DF-4433-81B4-C4B7DC120BD9")

class KNormalView : public zav::KDTDAtom, public DlAtomDataImpl<IKAtomData>, public INormalView {
    Z_MAP_BEGIN(KNormalView)
    Z_ITEM(INormalView)
    Z_MAP_END
public:
    explicit KNormalView(bool fresh = false);

    int isNew() override { return m_isNew; }
    int getValue(int index) override { return intProperty(index); }
    HRESULT setValue(int index, int value) override;

private:
    int m_isNew;
};
