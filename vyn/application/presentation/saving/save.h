#pragma once
#include "core/base/files.h"

#include <QString>

#include <functional>

class KVPresentation;
struct IBreakIO;

/// Another program changed the file, and nobody allowed to replace that.
constexpr HRESULT SaveWouldLoseWorkOfOthers = HRESULT(0x80030101);
/// The presentation has no file yet.
constexpr HRESULT SaveNeedsName = HRESULT(0x80030102);

/// Nobody here sends mails.
constexpr HRESULT NoMailProgram = HRESULT(0x80030105);

/// What is to be saved, and what becomes of the open document.
struct KSaveRequest {
    QString path; ///< empty: the document's own file
    int format = 0; ///< a VySaveFormat; 0: by the path, else as it is
    int onlySlide = -1; ///< for pictures of slides: counted from 0; else each gets one, in a folder named like the file
    bool saveAs = false; ///< the document moves to the new file
    bool copy = false; ///< the document goes on as if nothing had been saved
    bool isOwn = false; ///< of a copy: for whoever makes it, so links lead to the same files also from another folder
    bool addToRecentFiles = true;
    bool quiet = false; ///< no messages
    IBreakIO *work = nullptr; ///< of an export that can be given up
    bool hasPassword = false; ///< else the document keeps the one it has
    QString password; ///< opens the new file; empty: anybody may
    /// For whoever doesn't wait for the end: hears of failures that people were told about.
    std::function<void(HRESULT)> whenFailed {};
};

/// What a copy for others is called, without a folder.
QString nameOfCopy(const KVPresentation *presentation);

/// Gives a copy to the program for mail, of the presentation as it is now, saved or not.
HRESULT mailPresentation(KVPresentation *presentation);

/// Writes the presentation into the file. Whoever looks at it meanwhile, or after a failure, sees the old one, whole.
HRESULT writePresentationFile(
    KVPresentation *presentation, const QString &path, int format, FileRights rights = FileRights::Usual);
