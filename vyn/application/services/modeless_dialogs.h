#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "core/base/ptr.h"

#include <memory>
#include <vector>

class KVApplication;
struct IKShellService;

constexpr int FindReplaceDialog = 32774; ///< its user data are null for finding, anything else for replacing
constexpr int SpellingDialog = 32802;

/// Turns the open dialog to one of both.
struct IVYNFindReplaceControl : IUnknown {
    virtual HRESULT ShowFind() = 0;
    virtual HRESULT ShowReplace() = 0;
};
Z_IID(IVYNFindReplaceControl, "8740F81C-3E5A-4A7B-8856-49A0EA6636B3")

/// The shell also while a script wants no questions: for what it asks for itself.
zbase::tv_stdptr<IKShellService> shellFor(KVApplication *program);

/// Dialogs that stay open while people work in their documents, one of each kind.
class KModelessDialogs {
public:
    /// What such a dialog tells: its owner knows by it which one is in front.
    enum Event : ULONG { DialogActivated = 770, DialogClosed = 771 };

    explicit KModelessDialogs(KVApplication *application)
        : m_application(application)
    {
    }

    HRESULT showSpellingDialog() { return show(SpellingDialog, nullptr); }
    HRESULT showFindReplaceDialog(bool replace) { return show(FindReplaceDialog, replace ? this : nullptr); }
    /// Out of the way of a slide show, and back in the same order.
    void setModelessDialogsVisible(bool visible);

private:
    friend class KVDialogEvent;
    HRESULT show(int id, void *userData);
    void hear(IShellDialog *dialog, ULONG event);

    KVApplication *const m_application;
    std::vector<IShellDialog *> m_open; ///< the one in front last; they hold themselves
    bool m_isBroadcasting = false;
    const std::shared_ptr<char> m_life = std::make_shared<char>(); ///< ends with this object
};
