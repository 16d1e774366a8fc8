#pragma once
// What shells and other programs ask of a main window beside opening files. Each arrives as an event whose first value is
// a const QStringList of paths.
#include "core/base/types.h"

#include <QStringList>
#include <QVariantMap>

class KVMainWindow;
class KVPresentation;

/// With a const QVariantMap as second value: permission (read: may not be changed), openHide, bIsToOfd (people want to save
/// it as OFD), shmId (of shared memory that holds the file).
constexpr ULONG OpenRequestEvent = 795;
constexpr ULONG PrintFilesEvent = 818;
/// A source and a target in turn.
constexpr ULONG ConvertFilesEvent = 832;

/// A file that can't be read doesn't stop the others; the user has been told. An empty path makes a new presentation.
HRESULT openFileRequest(KVMainWindow *window, const QStringList &paths, const QVariantMap &parameters);
/// S_FALSE when not every file could be.
HRESULT printFileList(const QStringList &paths);
HRESULT convertFileList(const QStringList &paths);
/// One that runs at once when people open it.
bool isShowFormat(int format);
/// Files of shows are opened to be shown. Null for what couldn't be opened.
void showIfShowFile(KVMainWindow *window, KVPresentation *opened);
