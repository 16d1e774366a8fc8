/*
 * Maps Qt's key events to the core's key numbers in two ways. virtualKey() goes by the key that Qt
 * reports, through ranges and a table; latinKey() and keyOfShow() go by the key's place, its
 * native scan code, for keyboards that write something else there. All of them answer 0 when
 * nothing fits, and shiftState() gathers buttons and modifiers into one set of bits.
 */
#include "core/app/view/keys.h"

#include <QKeyEvent>

#include <cstring>

#include <private/qguiapplication_p.h>
#include <qpa/qplatformintegration.h>

namespace {

// Qt reports the sign that is written, so both signs of one key need an entry: Key_Semicolon and
// Key_Colon lead to KeySemicolon. The first match wins.
constexpr struct {
    int qt;
    uint32_t key;
} Keys[] = {
    { Qt::Key_Backspace, KeyBackspace },
    { Qt::Key_Tab, KeyTab },
    { Qt::Key_Backtab, KeyTab },
    { Qt::Key_Clear, KeyClear },
    { Qt::Key_Return, KeyEnter },
    { Qt::Key_Enter, KeyEnter },
    { Qt::Key_Shift, KeyShift },
    { Qt::Key_Control, KeyCtrl },
    { Qt::Key_Alt, KeyAlt },
    { Qt::Key_AltGr, KeyAlt },
    { Qt::Key_Pause, KeyPause },
    { Qt::Key_CapsLock, KeyCapsLock },
    { Qt::Key_Escape, KeyEscape },
    { Qt::Key_PageUp, KeyPageUp },
    { Qt::Key_PageDown, KeyPageDown },
    { Qt::Key_End, KeyEnd },
    { Qt::Key_Home, KeyHome },
    { Qt::Key_Left, KeyLeft },
    { Qt::Key_Up, KeyUpArrow },
    { Qt::Key_Right, KeyRight },
    { Qt::Key_Down, KeyDownArrow },
    { Qt::Key_Print, KeyPrint },
    { Qt::Key_Insert, KeyInsert },
    { Qt::Key_Delete, KeyDelete },
    { Qt::Key_Help, KeyHelp },
    { Qt::Key_Meta, KeyLeftWindows },
    { Qt::Key_Super_L, KeyLeftWindows },
    { Qt::Key_Super_R, KeyRightWindows },
    { Qt::Key_Menu, KeyMenu },
    { Qt::Key_NumLock, KeyNumLock },
    { Qt::Key_ScrollLock, KeyScrollLock },
    { Qt::Key_Semicolon, KeySemicolon },
    { Qt::Key_Colon, KeySemicolon },
    { Qt::Key_Plus, KeyPlus },
    { Qt::Key_Equal, KeyPlus },
    { Qt::Key_Comma, KeyComma },
    { Qt::Key_Less, KeyComma },
    { Qt::Key_Minus, KeyMinus },
    { Qt::Key_Underscore, KeyMinus },
    { Qt::Key_Period, KeyPeriod },
    { Qt::Key_Greater, KeyPeriod },
    { Qt::Key_Slash, KeySlash },
    { Qt::Key_Question, KeySlash },
    { Qt::Key_QuoteLeft, KeyBackquote },
    { Qt::Key_AsciiTilde, KeyBackquote },
    { Qt::Key_BracketLeft, KeyOpenBracket },
    { Qt::Key_BraceLeft, KeyOpenBracket },
    { Qt::Key_Backslash, KeyBackslash },
    { Qt::Key_Bar, KeyBackslash },
    { Qt::Key_BracketRight, KeyCloseBracket },
    { Qt::Key_BraceRight, KeyCloseBracket },
    { Qt::Key_Apostrophe, KeyQuote },
    { Qt::Key_QuoteDbl, KeyQuote },
};

}

uint32_t virtualKey(int qtKey)
{
    // Qt's codes for these are the ASCII ones, such as 0x41 for A, and pass unchanged.
    if (qtKey == Qt::Key_Space || (qtKey >= Qt::Key_0 && qtKey <= Qt::Key_9)
        || (qtKey >= Qt::Key_A && qtKey <= Qt::Key_Z))
        return uint32_t(qtKey);
    // Both sides count on from F1, so F5 becomes KeyF1 + 4.
    if (qtKey >= Qt::Key_F1 && qtKey <= Qt::Key_F24)
        return KeyF1 + uint32_t(qtKey - Qt::Key_F1);
    for (const auto &entry : Keys) {
        if (entry.qt == qtKey)
            return entry.key;
    }
    return 0;
}

uint32_t virtualKey(const QKeyEvent &event)
{
    // Only the keypad modifier tells the decimal key from the comma and full stop of the main
    // block.
    const bool isSign = event.key() == Qt::Key_Comma || event.key() == Qt::Key_Period;
    return isSign && event.modifiers() & Qt::KeypadModifier ? uint32_t(KeyDecimal) : virtualKey(event.key());
}

// Qt uses Unicode values for keys that write and starts its special keys at Key_Escape, so what
// lies between is a character beyond Latin-1, such as 0x410 for a Cyrillic A.
static bool isOtherScript(int key) { return key > 0xFF && key < Qt::Key_Escape; }

/// Some keyboards of other scripts write signs where others have letters.
static bool writesOtherScript()
{
    // D is the third letter of the row that begins at 38: 38 + 2 = 40.
    constexpr quint32 PlaceOfD = 40;
    // This press is never sent to anyone; it only asks the platform what the key would write in
    // the current layout.
    const QKeyEvent letter(QEvent::KeyPress, Qt::Key_D, Qt::NoModifier, PlaceOfD, 0, 0);
    const QPlatformIntegration *platform = QGuiApplicationPrivate::platformIntegration();
    const QList<int> keys = platform ? platform->possibleKeys(&letter) : QList<int>();
    return !keys.isEmpty() && isOtherScript(keys.first());
}

int latinKey(const QKeyEvent &event)
{
    constexpr quint32 Rows[] = { 24, 38, 52 }; // where they begin, as the display counts
    constexpr const char *Letters[] = { "QWERTYUIOP", "ASDFGHJKL", "ZXCVBNM" };
    // Digits and accented letters up to 0xFF count as signs here too. Plain A to Z are neither
    // sign nor other script, so they skip the loop and give 0.
    const bool isSign = event.key() > Qt::Key_Space && event.key() <= 0xFF && !(event.key() >= Qt::Key_A && event.key() <= Qt::Key_Z);
    for (size_t i = 0; (isSign || isOtherScript(event.key())) && i < std::size(Rows); ++i) {
        // The subtraction is unsigned: a code before the row, such as 20 - 24, wraps to a huge
        // number and fails the length test. Code 40 gives 40 - 38 = 2, the D of the second row.
        const quint32 place = event.nativeScanCode() - Rows[i];
        // A sign on a letter's place counts as that letter only if D writes another script. A
        // comma at code 58 lies on M (58 - 52 = 6), yet gives 0 on a Latin keyboard.
        if (place < strlen(Letters[i]))
            return !isSign || writesOtherScript() ? Letters[i][place] : 0;
    }
    return 0;
}

uint32_t keyOfShow(const QKeyEvent &event)
{
    constexpr quint32 PlaceOfComma = 59, PlaceOfOne = 10, Digits = 10;
    // Unsigned as well, so codes before either place fail the tests below.
    const quint32 sign = event.nativeScanCode() - PlaceOfComma, digit = event.nativeScanCode() - PlaceOfOne;
    // Code 10 gives (0 + 1) % 10, the key 1; code 19 gives (9 + 1) % 10, the key 0 at the end of
    // the row.
    if (digit < Digits) // French ones need Shift, and a minus on the six would end the show
        return '0' + (digit + 1) % Digits;
    return sign == 0 ? uint32_t(KeyComma) : sign == 1 ? uint32_t(KeyPeriod) : virtualKey(latinKey(event));
}

ZAV_ShiftState shiftState(Qt::MouseButtons buttons, Qt::KeyboardModifiers modifiers)
{
    ZAV_ShiftState state = 0;
    const auto add = [&](bool on, ZavShift bit) { state |= on ? uint32_t(bit) : 0u; };
    add(buttons & Qt::LeftButton, LeftButton);
    add(buttons & Qt::RightButton, RightButton);
    add(buttons & Qt::MiddleButton, MiddleButton);
    add(modifiers & Qt::ShiftModifier, ShiftKey);
    add(modifiers & Qt::AltModifier, AltKey);
    add(modifiers & Qt::ControlModifier, CtrlKey);
    return state;
}
