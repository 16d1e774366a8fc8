/*
 * Writes a script to a file, resolves the script runner from the vynapi module and runs the script
 * against the program's application as often as asked.
 */
#pragma once
#include "core/base/module_loader.h"
#include "vyn/api/interfaces/api_entry.h"
#include "vyn/application/application.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/application/presentation/presentation.h"

#include <QFile>

/// What people could do with the program, told by its own scripts.
class BenchScript {
public:
    BenchScript(const TestProgram &program, const QByteArray &source)
        : m_path(program.file("bench.js"))
    {
        // Closed and flushed when the constructor ends, so the script is complete before run() can
        // be called.
        QFile file(m_path);
        if (file.open(QFile::WriteOnly))
            file.write(source);
        program.application->QueryInterface(iidOf<IUnknown>(), m_application.putVoid());
        m_run = m_module.resolve<VynRunScriptFunction>("VynRunScript");
    }
    // A runner that was not resolved gives false, as does any nonzero result.
    bool run() const { return m_run && !m_run(m_application.get(), m_path, {}); }

private:
    const QString m_path;
    // Declared before m_application, so the module is destroyed only after that reference is
    // released.
    KModule m_module { QStringLiteral("vynapi") };
    zbase::tv_stdptr<IUnknown> m_application {};
    VynRunScriptFunction *m_run;
};
