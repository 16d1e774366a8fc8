#pragma once
// A presentation with the files that it leads to, so that it works on another computer.
#include "core/base/types.h"

#include <QDateTime>
#include <QStringList>
#include <QVector>

#include <functional>

class KVApplication;
class KVPresentation;

/// A file on this computer that a presentation leads to.
struct LinkedFile {
    QString path; ///< without links in it
    /// Goes along unless somebody says otherwise: what lies with the presentation, and sounds, films and pictures that it
    /// shows. A presentation of strangers may lead to anything, so private files need a person's word.
    bool belongs = false;
};
QVector<LinkedFile> linkedFiles(KVPresentation *presentation);
/// Films and sounds that aren't where the presentation looks for them, but in that folder. A stranger's may guess the names of
/// private ones there.
QVector<LinkedFile> foundMedia(KVPresentation *presentation, const QString &location);
/// Films and sounds that are neither where the presentation looks for them nor in that folder: no package has them.
QStringList missingMedia(KVPresentation *presentation, const QString &location);

struct PackageRequest {
    QString location; ///< the folder in which the package is made
    QString name; ///< of the package folder, and of the archive without its ".zip"
    bool folder = true, archive = false;
    QStringList files; ///< those of linkedFiles() and foundMedia() that go along; links to others stay as they are
    QString presentation {}; ///< its file without links, if that was known before this began
    QDateTime seen {}; ///< when that file had changed last as people see it
    QString workshop {}; ///< a folder that gets the package in place of `location`, for those who put it there themselves
};

/// Nothing of it remains when it fails or `goOn` answers false (E_ABORT). The presentation has a file and is saved.
HRESULT packagePresentation(KVPresentation *presentation, const PackageRequest &request,
    const std::function<bool(int done, int total)> &goOn);

/// Several files, presentations with what belongs to them, into a folder that doesn't exist yet. Open ones as they are now;
/// paths that lead nowhere are left out. Nothing remains when it fails.
HRESULT packToFolder(KVApplication *application, const QString &folder, const QStringList &files);
