#pragma once
// The numbers by which all programs of the suite know parts of documents. Readers from elsewhere tell presentations with
// them; those that our own source uses in the same sense stand in content_tags.h.
#include "core/base/unknown.h"

/// An array of numbers or texts as the value of an attribute. Its size in bytes stands before its first element.
struct IKKernDataKeeper : IUnknown {
    enum Kind { Numbers, Texts }; ///< int32_t; pointers to texts that end with a zero, or null
    virtual int GetKind() = 0;
    virtual const void *GetData() = 0;
};
Z_IID(IKKernDataKeeper, "4E223DCE-B416-4F72-9B8B-678DE41E205B")

namespace shared {

enum Tag : uint32_t {
    Presentation = 0x0101000B, ///< our own source has none
    DocumentSettings = 0x01010009,
    Pictures = 0x01071000,
    Picture = 0x01071001, ///< value: its bytes
    ObjectData = 0x01072001,
    ControlData = 0x01074001,
    TextSettings = 0x0200000D,
    DefaultText = 0x070C0012,
    Design = 0x07050001,
    TitleMaster = 0x07050004,
    Layout = 0x07050008,
    LayoutPage = 0x07050009, ///< what lies on a layout
    BuiltinProperties = 0x01010003, ///< by their DocumentPropertyId
    CustomProperties = 0x0102001A,
    OtherDrawing = 0x090D0002,
    List = 0x03070001,
    ListLevel = 0x03070002,
    Ruler = 0x070C0008,
    Languages = 0x070C0018,
    Timing = 0x0B000000,
    Table = 0x09010017,
    TableCell = 0x070E0010,
    TableRowLine = 0x070E0011,
    TableColumnLine = 0x070E0012,
    TableLinePart = 0x070E0022,
};

enum Attribute : uint32_t {
    Number = 0x00000002, ///< by which others refer to the thing
    Name = 0x00000003,
    BulletKind = 0x00000009, ///< TxListType; of a level: its scheme
    SoundList = 0x0000000A,

    // Page setup
    NotesWidth = 0x0701000D,
    NotesHeight = 0x0701000E,
    HidesOnTitleSlide = 0x070C000E,
    DefaultLanguage = 0x070C000D,
    LineBreaks = 0x03010006,

    // Shows
    ShowType = 0x07010001,
    ShowWithAnimation = 0x07010002,
    ShowWithoutNarration = 0x07010003,
    ShowScrollBar = 0x07010004,
    ShowLoops = 0x07010005,
    ShowName = 0x07010007,
    ShowRange = 0x07010009,
    AdvanceMode = 0x0701000A,

    // View
    SlideView = 0x07010021,
    Guides = 0x07010022,

    // Pages. Layouts are known by the number of their master and their place there, from 1, or by a number of their own.
    MasterOfLayout = 0x07060040,
    LayoutPlace = 0x07060041,
    OtherMasterNumber = 0x0706003E,
    LayoutNumber = 0x0706003F,
    OtherLayoutPlace = 0x0E000001,
    IsPreserved = 0x07050002,
    SlideHeaderFooter = 0x07080004,
    HeaderText = 0x070A0004,
    FooterText = 0x070A0005,
    DateText = 0x070A0006,
    Color0 = 0x07030002,
    Color1 = 0x0703000A,
    Color2 = 0x07030005,
    Color3 = 0x07030004,
    Color4 = 0x07030006,
    Color5 = 0x0703000B,
    Color6 = 0x0703000C,
    Color7 = 0x0703000D,
    AdvancesOnClick = 0x07070001,
    AdvancesByTime = 0x07070002,
    IsHiddenSlide = 0x07070005,
    SoundLoops = 0x07070006,
    TransitionSpeed = 0x07070009,
    AdvanceTime = 0x0707000A,
    CommentDay = 0x07300007, ///< packed: day, day of the week, month, year
    CommentTime = 0x07300008, ///< packed: milliseconds, seconds, minutes, hours

    // Shapes
    FillList = 0x0901000B,
    LineList = 0x0901000C,
    TextBoxList = 0x09010018,
    PictureFillList = 0x09010015,
    PictureNumber = 0x09FF0009,
    IsOn = 0x09FF0001, ///< of a fill or line
    KindOrForm = 0x09FF0002,
    Angle = 0x09FF0003, ///< 1/65536 degree
    Insets = 0x09FF0011,
    InsetLeft = 0x09FF0012,
    InsetTop = 0x09FF0013,
    InsetRight = 0x09FF0014,
    InsetBottom = 0x09FF0015,
    ShapeName = 0x0E000033,
    IsLeftOut = 0x0E000034,
    IsShown = 0x0E000036,
    ObjectDataNumber = 0x01072002,
    ControlDataNumber = 0x01074002,
    ObjectReference = 0x07200003,

    // Tables
    RowCount = 0x070E0001,
    ColumnCount = 0x070E0002,
    LineNumber = 0x070E0020,
    LinePosition = 0x070E0021,
    FirstCell = 0x070E0025,
    CellCount = 0x070E0026,
    CellRow = 0x070E0031,
    CellColumn = 0x070E0032,
    CellRowSpan = 0x070E0033,
    CellColumnSpan = 0x070E0034,
    CellTextBox = 0x070E0035,

    // Text
    AlignmentList = 0x03030071,
    IndentList = 0x03FF001C,
    BulletList = 0x0303006C,
    LineSpacingList = 0x03030045,
    SpacingList = 0x03030073,
    TabList = 0x0303005A,
    RunList = 0x03040099,
    FontList = 0x0304007B,
    UnderlineList = 0x03040084,
    UnderlineSwitch = 0x03040085,
    SpacingKind = 0x03FF0014, ///< 1: a length, 2: per cent
    SpacingAmount = 0x03FF003D, ///< hundredths of per cent
    ExactBefore = 0x03FF0030,
    ExactAfter = 0x03FF0031,
    PartBefore = 0x03FF0038,
    PartAfter = 0x03FF0039,
    RulerLevel = 0x070C0009,
    LanguageEntry = 0x070C0019,
};

}
