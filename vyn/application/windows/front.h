#pragma once
#include <vector>

struct IKCoreObject;
struct IKView;
struct IKVynWindow;

/// A pane has come to the front, or left it: then its drags end and its caret goes. Null is nobody.
void notifyFocusIn(IKView *pane);
void notifyFocusOut(IKView *pane);

/// What is in front: the windows in which people work or show, the one used last first. There is only one list.
/// People and scripts change it; widgets and keys follow. Windows that are being closed don't count any more.
class Front {
public:
    static Front &get();
    /// Where commands, scripts and letters go; null without any.
    IKVynWindow *window() const;
    /// The one of these that was used last, else the first; null without any. Whatever window a command works in.
    IKCoreObject *among(const std::vector<IKCoreObject *> &windows) const;
    /// People work in another one, whatever window a command works in.
    bool isBehind(const IKVynWindow *window) const;

    /// Behind all others, until somebody brings it.
    void add(IKVynWindow *window);
    /// Its collections hear of it. Nothing happens to a window that was never added.
    void bring(IKVynWindow *window);
    /// Also its main window, which may lie behind the one that people look at.
    void bringWithMainWindow(IKVynWindow *window);
    void remove(IKVynWindow *window);

    /// While it lives, window() answers this one: a command works in a window that lies behind. That ends when somebody
    /// brings another one, and doesn't count in a deeper event loop, where people use dialogs.
    class Work {
    public:
        /// Null: in the one in front.
        explicit Work(IKVynWindow *window);
        ~Work();
        Work(const Work &) = delete;
        /// Not in a deeper event loop than the one it began in.
        bool isHere() const;

    private:
        friend class Front;
        IKVynWindow *m_window;
        const int m_loops;
        Work *const m_outer;
    };

    /// While it lives, all answer as if that one were in front, and nobody hears of it: what people see beside their window
    /// tells of its own document. Null changes nothing.
    class Glance {
    public:
        explicit Glance(IKVynWindow *window);
        ~Glance();
        Glance(const Glance &) = delete;
    };
    /// Nobody works in window() then, and nothing may change there.
    bool isGlance() const { return m_glance; }

private:
    Front() = default;
    IKVynWindow *first() const;
    std::vector<IKVynWindow *> m_windows;
    Work *m_work = nullptr; ///< the innermost
    IKVynWindow *m_glance = nullptr;
};
