/*
 * Turns the code of a failed opening into one warning box. Codes with a fixed text are answered
 * from a table. For the others the listeners of the application are asked first, and if they leave
 * it to the program, the file is opened once more to find out what is wrong with it. The general
 * text remains for when that yields nothing.
 */
#include "vyn/application/presentation/opening/open_failure_message.h"

#include "core/app/dialog/message_box.h"
#include "core/base/ptr.h"
#include "core/layer/application.h"
#include "core/layer/shell_service.h"
#include "core/markup/package.h"
#include "core/runtime/name_list.h"
#include "core/runtime/texts.h"

#include <QDir>

namespace {

// 0x8007 in the upper half marks a wrapped Win32 error, here 112 (0x70) and 1314 (0x522). The cast
// turns the unsigned literals into the negative values of failed HRESULTs.
constexpr HRESULT DiskFull = HRESULT(0x80070070), PrivilegeMissing = HRESULT(0x80070522);

const NamedText GeneralFailure { "Errors occur when Qiv Presentation is opening this file.\nPlease try one of the following.\n•Make sure you are "
    "permitted to access this file or drive.\n•Make sure there is enough memory and disk space.\t\n•Make sure this "
    "file is "
    "recognizable format.\n(%s)" };

// Null means that no fixed text fits, and makes the caller ask the listeners and then the file.
// The texts are static, so the pointer stays valid after the return.
const NamedText *textFor(HRESULT why, bool hasPath)
{
    // Its %s takes the folder for temporary files, not the document.
    static const NamedText mediumFull { "Your disk (%s disk) has insufficient space to open the file normally.\n It is recommended to delete "
        "unnecessary "
        "files in the disk and try to open it after freeing up the disk space." };
    static const NamedText noAccess { "Your file has insufficient access rights to open it normally. It is recommended to confirm:\n the read and "
        "write "
        "permissions are normal (the file/file storage disk/current account permissions), the file storage location is "
        "not "
        "a shared server, and it has not been intercepted by third-party security software." };
    static const NamedText wrongPassword { "Qiv Presentation cannot open this file, because the password is not correct.\n(%s)" };
    static const NamedText wrongPasswordOnly { "Qiv Presentation cannot open this file, because the password is not correct.\n" };
    static const NamedText unknownCipher { "Unsupported encrypted file format. Please contact with the creator.\n(%s)" };
    static const NamedText noPermission { "Sorry, you have no permission to read this document!\n(%s)" };
    static const NamedText noServer { "Failed to communicate with security document server!" };
    static const NamedText isSecret { "The document is a secret-label document and can not be opened.\n(%s)" };

    switch (why) {
    case DiskFull:
    case STG_E_MEDIUMFULL:
        return &mediumFull;
    case E_OUTOFMEMORY: // else its file would be told to be no presentation
        return &GeneralFailure;
    case STG_E_ACCESSDENIED:
    case PrivilegeMissing:
        return &noAccess;
    case IoPasswordNeeded:
        return hasPath ? &wrongPassword : &wrongPasswordOnly;
    case IoCipherA:
    case IoCipherB:
    case IoCipherModuleMissing:
        return &unknownCipher;
    case IoNoReadPermission:
        return &noPermission;
    case IoRightsServer:
        return &noServer;
    case IoSecretLabel:
        return &isSecret;
    default:
        return nullptr;
    }
}

/// One sentence when the file itself tells what is wrong with it.
QString faultOf(const QString &path, HRESULT why)
{
    opc::PackageFault fault = opc::PackageFault::None;
    if (path.isEmpty())
        return {};
    opc::Package::open(path, &fault);
    // A package without a fault of its own gets a sentence only for IoUnknownFormat. With another
    // code the result stays empty, and the caller falls back on the general text.
    if (fault == opc::PackageFault::None && why == IoUnknownFormat)
        fault = opc::PackageFault::NotAPackage;
    return fault == opc::PackageFault::None ? QString() : opc::faultMessage(fault, path);
}

}

void showOpenFailureMessage(IKApplication *application, HRESULT why, const QString &path)
{
    const auto shell = zbase::queryInterface<IKShellService>(application ? application->shellApplication() : nullptr);
    if (!shell || why == IoStoppedByUser || why == IoAlreadyTold || why == E_ABORT)
        return;
    const NamedText *known = textFor(why, !path.isEmpty());
    zavNotify notify(NotifyOpenFailed, application, reinterpret_cast<ZVALUE>(wstr(path)));
    // Listeners are asked only about codes without a fixed text. When this yields 0 the matter is
    // theirs, and no box may follow.
    if (!known && !application->FireCoreNotify(&notify))
        return;
    QString text = known ? QString() : faultOf(path, why);
    if (text.isEmpty()) {
        // With a full disk the name filled in is the temporary folder, since that is where space
        // is wanted; with a wrong password it is the path.
        const bool isFull = why == DiskFull || why == STG_E_MEDIUMFULL;
        text = withNames((known ? *known : GeneralFailure).text(), { isFull ? QDir::tempPath() : path });
    }
    shell->MessageBoxA(wstr(text), nullptr, BoxWarning);
}
