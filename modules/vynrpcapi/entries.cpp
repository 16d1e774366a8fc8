// Lets the program be driven from outside: runs the script that the command line names, or serves other programs.
#include "core/app/application/application.h"
#include "core/app/application/startup.h"
#include "core/base/module_loader.h"
#include "vyn/api/interfaces/api_entry.h"

#include <cstdio>

namespace {

/// Until somebody ends the program. Who started it reads the address in the first line.
int serve(KModule &scripts)
{
    const auto getEntry = scripts.resolve<TVGetApiGlobalEntryFunction>("TVGetApiGlobalEntry");
    QString address;
    if (!getEntry || FAILED(getEntry()->RegisterClassFactories(&address))) {
        std::fprintf(stderr, "Other programs can't connect: no socket can be made.\n");
        return 1;
    }
    std::printf("%s\n", qUtf8Printable(address));
    std::fflush(stdout);
    const int exitCode = KApplication::exec();
    getEntry()->Terminate();
    return exitCode;
}

}

MODULE_ENTRY int VynRPCApiRun(IUnknown *application, int)
{
    const KxStartup *startup = static_cast<KxApplication *>(QCoreApplication::instance())->startupInfo();
    KModule scripts(QStringLiteral("vynapi"));
    const auto run = scripts.resolve<VynRunScriptFunction>("VynRunScript");
    if (!run) {
        std::fprintf(stderr, "Scripts can't run: %s\n", qUtf8Printable(scripts.errorString()));
        return 1;
    }
    return startup->getScript().isEmpty() ? serve(scripts)
                                          : run(application, startup->getScript(), startup->getScriptArguments());
}
