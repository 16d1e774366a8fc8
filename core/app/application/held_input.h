#pragma once

struct xcb_connection_t;

/// An open menu keeps mouse and keys to itself, even while the window's thread hangs. Then nobody could press anything, in other
/// programs either. Made on that thread.
class HeldInput {
public:
    HeldInput();
    /// On any thread.
    void giveBack() const;

private:
    xcb_connection_t *m_display = nullptr; ///< null where it isn't of that kind
};
