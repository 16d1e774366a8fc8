#pragma once
#include "core/runtime/dirs.h"

#include <QDirIterator>

/// Presentations for tests that want many: our own designs, and all of the folder "pptx" in that of the variable VYN_SAMPLES.
/// Files of fuzzers are damaged on purpose: opening them must end, nothing more.
inline QStringList sampleDecks()
{
    QStringList files;
    const QString samples = qEnvironmentVariable("VYN_SAMPLES");
    for (const QString &folder : { zrt::dirs::resources() + QLatin1String("/templates"), samples.isEmpty() ? QString() : samples + QLatin1String("/pptx") }) {
        if (folder.isEmpty())
            continue;
        QDirIterator found(folder, { QStringLiteral("[!~]*.ppt?"), QStringLiteral("[!~]*.potx") }, QDir::Files, QDirIterator::Subdirectories);
        while (found.hasNext())
            files.append(found.next());
    }
    files.sort();
    return files;
}
