// Lets the program be driven from outside: runs the script that the command line names.
#include "core/app/application/application.h"
#include "core/app/application/startup.h"
#include "core/base/module_loader.h"
#include "modules/vynapi/api_entry.h"

#include <cstdio>

extern "C" Q_DECL_EXPORT int VynRPCApiRun(IUnknown *application, int)
{
    const KxStartup *startup = static_cast<KxApplication *>(QCoreApplication::instance())->startupInfo();
    if (startup->getScript().isEmpty()) {
        std::fprintf(stderr, "Name a script: --script FILE.js [ARGUMENT...]\n");
        return 1;
    }
    KModule scripts(QStringLiteral("vynapi"));
    const auto run = scripts.resolve<VynRunScriptFunction>("VynRunScript");
    if (!run) {
        std::fprintf(stderr, "Scripts can't run: %s\n", qUtf8Printable(scripts.errorString()));
        return 1;
    }
    return run(application, startup->getScript(), startup->getScriptArguments());
}
