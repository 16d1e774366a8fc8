#pragma once
// The numbers of elements and attributes in which a document is told to writers of old formats.
#include <cstdint>

namespace content {

enum Tag : uint32_t {
    Document = 0x01000000,
    Settings = 0x01010009,
    Media = 0x01010008,
    SlideTree = 0x0101000B,
    EmbeddedFonts = 0x01010011,
    EmbeddedFont = 0x010F0005, ///< one for each cut
    Properties = 0x01010001,
    Property = 0x01010002,

    // Whatever is used several times stands in one of these lists, and elements name its place there.
    Pictures = 0x08000000,
    Picture = 0x08000002, ///< value: its IKBlipAtom
    MediaApart = 0x08000003, ///< Pictures that kept shapes name by their place here
    Objects = 0x01074000,
    Object = 0x01074001,
    MediaList = 0x01073000,
    Medium = 0x01073001, ///< value: its IKExObjAtom
    Hyperlinks = 0x01010006,
    Hyperlink = 0x01050000,
    PictureBullets = 0x070C000B,
    PictureBullet = 0x070C000C,
    Fonts = 0x02000007,
    Font = 0x010C0000,
    TableStyles = 0x0E000015,

    DocumentPart = 0x06000001,
    PageSetup = 0x0701000C,
    ModifyLock = 0x07010050,
    PrintOptions = 0x07010013,
    ShowSettings = 0x07010000,
    ViewSettings = 0x0701001B,
    LineBreaks = 0x0200000D,
    SlideHeaderFooter = 0x070A0008,
    NotesHeaderFooter = 0x070A0009,
    DefaultShape = 0x09100001, ///< how new ones look, where the theme says it
    DefaultStyles = 0x070C0012,
    MacroProject = 0x07010070, ///< of the document or a page; Name: the kind of its part

    SlidesPart = 0x07000000,
    Masters = 0x06000005,
    Slides = 0x06000006,
    MasterEntry = 0x07050001,
    Master = 0x07050003,
    TitleMaster = 0x07050004, ///< a layout, as old files have them
    MasterCopies = 0x07050050, ///< for programs that draw masters in their own colours only
    MasterCopy = 0x07050051, ///< of FollowedPage, in the colours of a slide
    NotesMaster = 0x07050005,
    HandoutMaster = 0x07050006,
    Slide = 0x07060001,
    NotesPage = 0x07060002,

    // Small packages with the markup of what old formats can't say.
    KeptTextStyles = 0x0E000011,
    KeptTheme = 0x0E000012,
    KeptColorMapping = 0x0E000017,
    KeptLayout = 0x07050008,
    KeptTiming = 0x0E000024,
    KeptTransition = 0x07070050,

    Drawing = 0x090D0001,
    ShapeList = 0x090D0003,
    Shape = 0x09010001, ///< of a group: with its members inside
    Background = 0x09010004,
    Table = 0x09030001,
    TableCell = 0x09030002,
    TableLine = 0x09030003,

    TextStyles = 0x07040002,
    StylesOfType = 0x07040003,
    ParagraphStyle = 0x02000006,
    RunStyle = 0x02000005,
    Text = 0x0909000A,
    Paragraph = 0x02000009,
    Run = 0x0200000E, ///< value: its characters
    Fields = 0x070C0002,
    Ruler = 0x070C0008,
    Interactions = 0x070C000F,
    LanguageRun = 0x070C0018,

    Timing = 0x0B000000,
};

enum Attribute : uint32_t {
    Index = 0x00000002,
    Name = 0x00000003,
    Kind = 0x00000004,
    FilePath = 0x0000000B,
    Width = 0x0100003E,
    Height = 0x0100003F,
    Bytes = 0x0E000003, ///< the receiver copies them at once
    ByteCount = 0x0E000002,
    PartNumber = 0x0E000001,
    PropertySet = 0x01010003,
    PropertyValue = 0x01010004,

    MacroPartId = 0x07010071, ///< of the relationship that leads to the macros

    // How the password to modify is known. Salt and hash as base 64
    LockAlgorithm = 0x07010051,
    LockSalt = 0x07010052,
    LockHash = 0x07010053,
    LockSpins = 0x07010054,

    // Page setup, twips. Kind: a SlideSizeKind
    NotesWidth = 0x07010013,
    NotesHeight = 0x07010014,
    FirstSlideNumber = 0x0701000F,

    HidesTitleFooters = 0x07010011, ///< no date, number and footer on title slides

    // Print options
    PrintWhat = 0x07010016, ///< from 0, as old files count
    PrintColors = 0x07010017, ///< 0 black and white, 1 grey, 2 all
    PrintHidden = 0x0701001F,
    PrintFits = 0x07010018,
    PrintFrames = 0x07010014,

    // View settings
    Guide = 0x07010023, ///< one for each
    GuideIsUpright = 0x07010024,
    GuidePosition = 0x07010025, ///< twips
    GridDistance = 0x0701001F, ///< EMU
    SnapsToGrid = 0x0701001C,
    ShownType = 0x07010026, ///< a ViewType
    ShownZoom = 0x07010027, ///< per cent; 0: as large as the window lets it be
    ShowsComments = 0x0701001D,

    // Show settings
    PenColor = 0x0701000B,
    ShowRestart = 0x07010020, ///< milliseconds
    ShowScrollBar = 0x07010004,
    ShowLoops = 0x07010002,
    ShowWithoutNarration = 0x0701000A,
    ShowWithAnimation = 0x07010001,
    ShowType = 0x07010003,
    AdvanceMode = 0x07010005,
    RangeKind = 0x0701001A,
    RangeFirst = 0x07FF0001,
    RangeLast = 0x07FF0002,
    CustomShows = 0x07010006,
    CustomShow = 0x07010007,
    Sections = 0x07010060, ///< of the document
    Section = 0x07010061, ///< with its slides like a custom show
    SectionId = 0x07010062,
    NoBreakBefore = 0x03010007,
    NoBreakAfter = 0x03010008,
    ShowSlide = 0x07010008, ///< one for each slide, in the order of the show

    // Pages
    PageId = 0x07010010,
    FollowedPage = 0x0701000E,
    CopyNumber = 0x07010051, ///< of a copy and of the slides that follow it; from 1 on
    MasterNumber = 0x0706003C,
    LayoutNumber = 0x0706003D,
    LayoutKind = 0x07060036,
    FollowsMasterShapes = 0x07060031,
    FollowsMasterBackground = 0x07060032,
    FollowsMasterColors = 0x07060033,
    IsHidden = 0x07060034,
    IsMainMaster = 0x07050002,
    IsPreserved = 0x07050004,
    ColorScheme = 0x07030001,
    SchemeColor0 = 0x07030002,
    TransitionList = 0x07060035,
    TransitionEffect = 0x07FF0003,
    TransitionDirection = 0x07070001,
    TransitionSpeed = 0x07070002,
    AdvanceTime = 0x07070006, ///< milliseconds; missing: not by time
    RestingTime = 0x07070007, ///< the time that waits while it isn't
    AdvancesOnClick = 0x07070005,
    TransitionSound = 0x07070009,
    SoundLoops = 0x0707000A,
    SoundKind = 0x0707000B,
    HeaderFooterFlags = 0x070A0002, ///< HeaderFooterFlag
    DateFormat = 0x070A0003,
    DateText = 0x070A0004,
    HeaderText = 0x070A0005,
    FooterText = 0x070A0006,
    Comments = 0x07300001,
    Comment = 0x07300002,
    CommentAuthor = 0x07300003,
    CommentText = 0x07300004,
    CommentInitials = 0x07300005,
    CommentNumber = 0x07300006,
    CommentDate = 0x07300007, ///< as text, local time
    CommentX = 0x07300009,
    CommentY = 0x0730000A,
    Tags = 0x07010041,
    TagEntry = 0x07010042,
    TagName = 0x07010043,
    TagValue = 0x07010044,

    // Shapes. Their formats stand under the numbers of drawing::ShapeProperty.
    ShapeId = 0x09010005,
    ShapeType = 0x09FF0002,
    ShapeName = 0x09010010,
    ShapeDescription = 0x09010011,
    ShapeFlags = 0x09010012, ///< ShapeFlag
    ShapeLocks = 0x09010024, ///< drawing::ShapeLock
    Anchor = 0x09010009,
    AnchorLeft = 0x09FF000D,
    AnchorTop = 0x09FF000E,
    AnchorWidth = 0x09FF000B,
    AnchorHeight = 0x09FF000C,
    ChildSpace = 0x09010013,
    GridLine = 0x070E0021, ///< of a table: how far below its top, one for each line between rows and both edges
    Rotation = 0x09010014, ///< 1/65536 degree
    Formats = 0x09010015,
    PathPoints = 0x09010016, ///< two numbers each
    PathCommands = 0x09010017, ///< VmlPathCommand
    PathSites = 0x09010027, ///< where connectors dock, two numbers each; also of forms that old files know
    PathWidth = 0x09010018,
    PathHeight = 0x09010019,
    PictureNumber = 0x0901001A,
    AdjustValue = 0x09010023, ///< of the form, one for each in order, as old files measure them
    KeptShape = 0x0901001B,
    GradientStop = 0x0901001C,
    GradientPlace = 0x0901001D,
    FillPictureNumber = 0x0901001E,
    // Of connectors that are docked: the ShapeId there, and at which of its sites.
    StartShape = 0x0901001F,
    StartSite = 0x09010020,
    EndShape = 0x09010021,
    EndSite = 0x09010022,
    ArtText = 0x09010025, ///< letters stretched to the form that ShapeType names: Name is the text, with its font, size and style
    ArtFont = 0x09010026,
    PlaceholderSize = 0x07020005,
    PlaceholderCode = 0x07020003,
    PlaceholderIndex = 0x07020004,
    MasterShape = 0x07310002,
    FooterCode = 0x07310003,
    MediaLink = 0x07100000,
    ActionList = 0x070B0000,
    MediaDescription = 0x070D0001,
    MediaIndex = 0x070D0002,
    MediaLoops = 0x070D0003,
    MediaRewinds = 0x070D0004,
    ObjectDescription = 0x07200001,
    ObjectIndex = 0x07200003,
    ObjectProgram = 0x01074005,
    ObjectIsIcon = 0x07200004,
    ControlClass = 0x01074006, ///< only controls have one

    // Actions
    ActionStart = 0x070B0001,
    ActionEnd = 0x070B0002,
    ActionOnHover = 0x070B0003,
    ActionOnClick = 0x070B0004,
    ActionLink = 0x070B0005,
    ActionVerb = 0x070B0006,
    ActionText = 0x070B0007,
    ActionAnimates = 0x070B0008,
    ActionJump = 0x070B0009,
    ActionReturns = 0x070B000A,
    ActionStopsSound = 0x070B000B,
    ActionCode = 0x07FF0003,
    LinkAddress = 0x01050001,
    LinkPlace = 0x01040000,
    LinkText = 0x01050002,
    LinkTip = 0x01050005,

    // Text
    TextType = 0x070C000A,
    HasOnlyLevels = 0x070C0020, ///< of a text: its paragraphs have no formats
    Level = 0x03FF001E,
    BasedOn = 0x01090039,
    HasBullet = 0x070C0013,
    BulletHasFont = 0x070C0015,
    BulletHasColor = 0x070C0016,
    BulletHasSize = 0x070C0017,
    BulletFont = 0x070C0001,
    BulletColor = 0x03030070,
    BulletSize = 0x0303006F, ///< per cent; negative: points
    BulletCharacter = 0x03070004,
    Numbering = 0x03FF000D,
    NumberingStart = 0x00000009,
    BulletPictureNumber = 0x03FF0037,
    LeftIndent = 0x03FF0015, ///< twips
    FirstIndent = 0x03FF0019, ///< of the first line, from the same edge
    LineSpacing = 0x03FF003D, ///< per cent; negative: twips. So are the next two.
    SpaceBefore = 0x03FF0038,
    SpaceAfter = 0x03FF0039,
    Alignment = 0x03FF002A,
    FontAlignment = 0x0303003D,
    RightToLeft = 0x0303003E,
    WrapsCharacters = 0x03030064,
    KeepsWords = 0x03030065,
    HangsPunctuation = 0x03030066,
    DefaultTab = 0x03010005,
    TabStop = 0x0303005B,
    TabPosition = 0x03FF000E,
    TabKind = 0x03FF0014,
    LatinFont = 0x0304007C,
    AsianFont = 0x0304007D,
    SymbolFont = 0x030400A0,
    FontSize = 0x0304007F, ///< twips
    TextColor = 0x03040080, ///< as ColorConverter packs them
    IsBold = 0x0304008C,
    IsItalic = 0x0304008D,
    IsUnderlined = 0x03040084,
    HasShadow = 0x03040093,
    IsEmbossed = 0x03040091,
    Position = 0x0304009A, ///< per cent of the size
    Language = 0x070C001D,
    OtherLanguage = 0x070C001E,
    Proofing = 0x070C001C,
    RunStart = 0x070C001A,
    RunEnd = 0x070C001B,
    FieldEntry = 0x070C0003,
    FieldPosition = 0x070C0004,
    FieldFormat = 0x070C0005,
    FieldKind = 0x070C0006,
    FieldPattern = 0x070C0007, ///< of dates with a format of their own
    FontCharSet = 0x010C0036,
    FontPitch = 0x010C0032,
    FontCut = 0x010F001E, ///< 0 regular, 1 bold, 2 italic, 3 both
    OnlyUsedCharacters = 0x010F0003,
    TimingSound = 0x0B000002, ///< by the name that the markup has for it
};

enum ShapeFlag : int { FlippedAcross = 1, FlippedDown = 2, Hidden = 4, IsConnector = 8, IsTextBox = 16, IsGroup = 32, IsTable = 64, IsOldDiagram = 128,
    IsDiagram = 256 };

}
