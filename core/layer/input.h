#pragma once
// The numbers of input that every layer speaks: mouse, keys, view notifications, cursors, kinds of views.
#include "core/base/types.h"

/// Action in the low 16 bits, button in the high ones: 0 left, 1 right, 0xFFFF none.
using ZAV_MouseEvent = uint32_t;
using ZAV_ShiftState = uint32_t;
using ZAV_KeyEvent = uint32_t;

enum ZavMouse : uint32_t {
    MousePress = 0x101,
    MouseRelease = 0x102,
    MouseMove = 0xFFFF0103, ///< pressed buttons are in the shift state
    MouseClick = 0x104, ///< after a release that ended no drag
    MouseDoubleClick = 0x105,
    MouseDragStart = 0x106,
    MouseDragEnd = 0x107, ///< before the release
    MouseDragQuery = 0x10A, ///< may a drag start here? Answers: DragQuery
    MouseLostCapture = 0x10B, ///< a tool hands the pointer back to the root control
    MouseWheelForward = 0xFFFF0108, ///< away from the user: towards the start of the document
    MouseWheelBack = 0xFFFF0109,

    MouseRight = 0x10000, ///< added to the actions of the right button
    MouseRightPress = MousePress | MouseRight,
    MouseRightRelease = MouseRelease | MouseRight,
    MouseRightClick = MouseClick | MouseRight,
    MouseRightDoubleClick = MouseDoubleClick | MouseRight,
};
constexpr uint32_t mouseAction(ZAV_MouseEvent event)
{
    return event & 0xFFFF;
}

enum DragQuery : HRESULT { OwnDragDone = 0, NoDrag = 1, StartLocalDrag = 2 };

enum ZavShift : uint32_t {
    ShiftKey = 0x1,
    AltKey = 0x2,
    CtrlKey = 0x4,
    LeftButton = 0x8,
    RightButton = 0x10,
    MiddleButton = 0x20,
    SecondPress = 0x40, ///< of a double click; also with the release and click after it
    SyntheticInput = 0x100, ///< made from touch after a touch handler took the gesture
    TouchPress = 0x200, ///< text shows its touch handles
};

enum ZavKeyAction : uint32_t { KeyDown = 0x201, KeyUp = 0x202 };

/// Virtual-key numbers; letters and digits have their upper-case character.
enum ZavKey : uint32_t {
    KeyBackspace = 8,
    KeyTab = 9,
    KeyClear = 12,
    KeyEnter = 13,
    KeyShift = 16,
    KeyCtrl = 17,
    KeyAlt = 18,
    KeyPause = 19,
    KeyCapsLock = 20,
    KeyEscape = 27,
    KeySpace = 32,
    KeyPageUp = 33,
    KeyPageDown = 34,
    KeyEnd = 35,
    KeyHome = 36,
    KeyLeft = 37,
    KeyUpArrow = 38,
    KeyRight = 39,
    KeyDownArrow = 40,
    KeyPrint = 44,
    KeyInsert = 45,
    KeyDelete = 46,
    KeyHelp = 47,
    KeyLeftWindows = 0x5B,
    KeyRightWindows = 0x5C,
    KeyMenu = 0x5D,
    KeyNumpad0 = 0x60,
    KeyMultiply = 0x6A,
    KeyAdd = 0x6B,
    KeySubtract = 0x6D,
    KeyDecimal = 0x6E,
    KeyDivide = 0x6F,
    KeyF1 = 0x70,
    KeyF2 = 0x71,
    KeyF24 = 0x87,
    KeyNumLock = 0x90,
    KeyScrollLock = 0x91,
    KeySemicolon = 0xBA,
    KeyPlus = 0xBB,
    KeyComma = 0xBC,
    KeyMinus = 0xBD,
    KeyPeriod = 0xBE,
    KeySlash = 0xBF,
    KeyBackquote = 0xC0,
    KeyOpenBracket = 0xDB,
    KeyBackslash = 0xDC,
    KeyCloseBracket = 0xDD,
    KeyQuote = 0xDE,
};

/// What a view tells its handlers beside mouse and keys.
enum ZavViewNotify : uint32_t {
    ViewActivated = 770,
    ViewDeactivated = 771, ///< ends drags and text edits
    PointerCameBack = 774, ///< into the widget while a button is down
    PointerLeft = 775,
    ClientSizeChanged = 776,
    ScrolledHorizontally = 777, ///< (ScrollRequest, position)
    ScrolledVertically = 778,
    TimerExpired = 791, ///< (timer id, milliseconds)
    ScrollRepeat = 792, ///< (x, y) in device pixels, while scroll repeat is on
    ToolTipWanted = 797,
    ViewIdle = 802, ///< pending caret refresh, clean-up of emptied text boxes, command states
    SidePaneShown = 805, ///< outline 6, thumbnails 11
    ImeStart = 809,
    ImeFont = 810,
    ImeNotify = 811,
    ImeComposition = 812,
    ImeEnd = 813,
    ImeForward = 814,
    ImeRequest = 816,
    ViewPainted = 817,
    ClearHover = 831,
    ZoomChanged = 835,
};

enum ScrollRequest {
    LineUp = 0,
    LineDown = 1,
    PageUp = 2,
    PageDown = 3,
    ThumbPosition = 4,
    ThumbTrack = 5,
    ScrollEnd = 8
};

enum ZavCursor : int32_t {
    CursorDefault = -2,
    CursorText = -4,
    CursorRefused = -13,
    CursorHand = -21,
    CursorArrow = 0,
    CursorMove = 1,
    CursorMoveB = 2,
    CursorNotAllowed = 3,
    CursorCopy = 4,
    CursorEditPoint = 6,
    CursorOverPath = 7,
    CursorMovePaused = 9,
    CursorRotate = 11,
    CursorRotating = 12,
    CursorSizeVertical = 13,
    CursorSizeHorizontal = 14,
    CursorSizeFalling = 15, ///< top left to bottom right
    CursorSizeRising = 16,
    CursorCross = 17,
    CursorPen = 19,
    CursorPainter = 20,
    CursorVerticalText = 25,
    CursorDragSlide = 26,
    CursorTablePen = 30,
    CursorTableEraser = 31,
    CursorRowBorder = 54,
    CursorColumnBorder = 61,
    CursorSlidesMove = 152,
    CursorSlidesCopy = 153,
    CursorRowFromRight = 164,
    CursorRowFromLeft = 165,
    CursorColumnFromBelow = 166,
    CursorColumnFromAbove = 167,
    CursorGuideHorizontal = 168,
    CursorGuideVertical = 169,
    CursorGuideLocked = 170,
    CursorTextBoxSample = 171,
};

/// What a pane shows; also the layout type of its context.
enum ViewKind {
    ThumbnailsView = 0,
    SlideView = 1,
    NotesView = 2,
    OutlineView = 3,
    SorterView = 4,
    NotesPageView = 5,
    MasterThumbnailsView = 6,
    MasterView = 7,
    HandoutMasterView = 8,
    NotesMasterView = 9,
    PrintPreviewView = 10,
    PresenterShowView = 11,
    PresenterSlideView = 12,
    PresenterNotesView = 13,
    PresenterThumbnailsView = 14,
    PresenterProgressView = 15,
    PresenterOutlineView = 16,
    ImageView = 17, ///< pictures made without any view
    ReadingView = 18,
    PresenterNextSlideView = 19,
};

/// A touch gesture; the pane turns its points and sizes into twips.
struct tagZAV_TouchGesture {
    enum Kind { Pan = 0, Rotate = 1, TapAndHold = 2, Pinch = 3 };
    int32_t kind = 0;
    int32_t phase = 0; ///< 1 begins
    POINT point;
    int32_t values[10] {}; ///< points and sizes by kind
};
