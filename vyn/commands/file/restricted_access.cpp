// Who may do what with a presentation.
#include "core/app/dialog/message_box.h"
#include "core/runtime/texts.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/file_dialogs.h"
#include "vyn/application/presentation/permission.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/model/document/presentation.h"

namespace {

/// Of the active presentation.
struct Access {
    // The fields initialise in the order they are declared and later ones read earlier ones, so
    // the order has to stay. With no active presentation the pointers are null, both flags are
    // false and rights is 0.
    KVPresentation *const presentation = KVApplication::getInstance()->activePresentation();
    const zbase::tv_stdptr<IKPermission> permission = presentation ? presentation->service<IKPermission>() : nullptr;
    const bool isRestricted = permission && permission->IsProtected();
    const uint32_t rights = permission ? permission->GetGrantedRights() : 0;
    // Comes from the rights alone, whatever isRestricted says. Code that means "restricted, and
    // mine to change" has to test both.
    const bool isMaster = rights & PermissionEntry::FullControl;

    // A non-zero result of runDialog becomes S_OK; zero, or no presentation, becomes E_FAIL. The
    // cast picks the interface that the dialog is handed.
    HRESULT show(int dialog) const { return presentation && runDialog(dialog, static_cast<IKPresentationInfo *>(presentation)) ? S_OK : E_FAIL; }
};

class KCommand_ViewPermission : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        // Read anew on each call, since another presentation may have become active in the
        // meantime.
        const Access access;
        return access.isRestricted ? access.show(PermissionInformationDialog) : E_FAIL;
    }
    /// Whoever has full control sees the list of readers instead.
    void tell(const CommandCall &, ICommandItem &item) override
    {
        const Access access;
        item.setVisible(access.isRestricted && !access.isMaster);
        item.setEnabled(access.isRestricted && !access.isMaster);
    }
};

// Takes run over from its base and replaces the state alone.
class KCommand_RestrictPermission final : public KCommand_ViewPermission {
    using KCommand_ViewPermission::KCommand_ViewPermission;
    void tell(const CommandCall &, ICommandItem &item) override
    {
        const Access access;
        // A restricted presentation needs one of the two bits, full control or export; a reader
        // with neither doesn't see the command. Without a presentation isRestricted is false, so
        // the command is shown but disabled.
        const bool isOffered = !access.isRestricted || access.rights & (PermissionEntry::FullControl | PermissionEntry::Export);
        item.setEnabled(access.presentation);
        item.setVisible(isOffered);
        item.setValue(isOffered);
    }
};

class KCommand_RestrictedAccess final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        const Access access;
        // No presentation also ends in E_ACCESSDENIED, because isMaster is false then.
        return access.isMaster ? access.show(ReadersDialog) : E_ACCESSDENIED;
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        const Access access;
        item.setEnabled(access.isMaster);
        // Independent of the line before: a reader without full control sees the command checked
        // but disabled.
        item.setChecked(access.isRestricted);
    }
};

class KCommand_UnrestrictedAccess final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        static const NamedText question { "Are you sure you want to remove permission?" };
        const Access access;
        // Unrestricted gives S_FALSE, as there is nothing to remove; restricted without full
        // control gives E_ACCESSDENIED. Past this point the presentation can't be null, because
        // isRestricted implies one.
        if (!access.isRestricted || !access.isMaster)
            return access.isRestricted ? E_ACCESSDENIED : S_FALSE;
        if (access.presentation->application()->showMessageBox(question.text(), BoxYesNo | BoxQuestion) != AnswerYes)
            return S_FALSE;
        // Both lists are empty, so nobody is named as a reader any more.
        const HRESULT hr = setReaders(access.presentation->coreDocument(), {}, {});
        // The document counts as unsaved from here on, even if setReaders failed; the caller still
        // gets that result.
        access.presentation->setSaved(false);
        return hr;
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        const Access access;
        item.setVisible(access.isRestricted && access.isMaster);
        item.setEnabled(access.isRestricted && access.isMaster);
        // isRestricted is false without a presentation too, so that case has to be ruled out
        // first.
        item.setChecked(access.presentation && !access.isRestricted);
    }
};

/// One button for all of it, which tells how things stand.
class KCommand_ToolBarRestrictAccess final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        const Access access;
        // Without full control the information dialog comes up; without a presentation show
        // returns E_FAIL.
        return access.show(access.isMaster ? ReadersDialog : PermissionInformationDialog);
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        static const NamedText open { "Unrestricted Access" }, full { "Restricted Access(Full Control)" }, change { "Restricted Access(Change)" },
            read { "Restricted Access(Read)" };
        // All four bits must be granted to count as change: rights of 0x7 give 0x7 after masking
        // and fall back to read, 0xF gives change.
        constexpr uint32_t Change = 0xF;
        const Access access;
        item.setEnabled(access.presentation);
        item.setValue(!access.isRestricted);
        // Full control is tested before the bits of Change. The choice is made for unrestricted
        // presentations as well, where the caption ignores it.
        const NamedText &restricted = access.isMaster ? full : (access.rights & Change) == Change ? change : read;
        item.setCaption((access.isRestricted ? restricted : open).characters());
    }
};

}

static KCommand_ViewPermission permission({ "ViewPermission" });
static KCommand_RestrictPermission restrict({ "RestrictPermission" });
static KCommand_RestrictedAccess restricted({ { "RestrictedAccess", "Restricted Access..." } });
// The same class under a second name, so it opens the same dialog and asks for full control too.
static KCommand_RestrictedAccess credentials({ "ManageCredentials" }); // readers have no accounts but those
static KCommand_UnrestrictedAccess unrestricted({ { "UnrestrictedAccess", "Unrestricted Access" } });
static KCommand_ToolBarRestrictAccess button({ "ToolBarRestrictAccess" });
