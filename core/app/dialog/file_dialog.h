#pragma once
#include "core/base/unknown.h"

#include <QStringList>

#include <functional>
#include <vector>

class QImage;
class QWidget;
struct IROStringsMap;

enum KInputBoxId { OpenFileBox = 0x3000, SaveFileBox = 0x3001, FolderBox = 0x3002, LinkedFileBox = 0x3007, EncryptedSaveBox = 0x3008 };
enum { InputChosen = 1, InputCancelled = 2 };

/// Whoever saves by EncryptedSaveBox.
struct IEncryptSaveDlgCallback : IUnknown {
    /// Protects what is about to be saved, from a button.
    virtual HRESULT showEncryptDialog() = 0;
    /// False: people were told why, and choose another file.
    virtual bool maySaveTo(const QString &path) = 0;
};
Z_IID(IEncryptSaveDlgCallback, "C593582F-3B8A-4A45-8162-3C6C59F17D76")

/// Paints documents for the dialogs, which know pictures only. Each call ends the one before; an empty path does nothing else.
using PreviewMaker = std::function<void(const QString &path, const std::function<void(const QImage &)> &shown)>;
void setPreviewMaker(PreviewMaker make);

/// The file dialogs, asked by names and values; `answer` comes with a reference.
int runFileDialog(int id, IROStringsMap *parameters, IROStringsMap **answer, IUnknown *callback);

/// What people are asked before they replace a file: behind a link lies another one than they think.
QString questionBeforeReplacing(const QString &path, const QString &usual);
/// Asks it. Whoever expects the usual one and answers at once replaces no file elsewhere, to which somebody's link in that place leads.
bool mayReplace(QWidget *parent, const QString &path, const QString &usual);

/// Before files that people chose or dropped go into a document: among those that were sent to them may be names for their own, and the document
/// would hand these on. Dialogs for files ask by themselves.
bool mayTakeIn(const QStringList &files);

/// "Pictures|*.png;*.jpg|All files|*.*" as Qt wants it, one entry for each pair.
QStringList filterEntries(const QString &filter);
/// The path with the extension of the chosen entry when the user typed none.
QString withExtension(const QString &path, const QString &filterEntry, const QString &standard);

/// Asks for a file that is there, of those kinds ("Sounds (*.wav)"); empty when the user chose none.
QString askForFile(QWidget *parent, const QString &title, const QStringList &kinds, const QString &folder = {});
/// Something else to decide there, with a box to tick.
struct FileWish {
    QString text;
    bool isOn = false;
};
/// The same in a dialog with boxes.
QString askForFile(QWidget *parent, const QString &title, const QStringList &kinds, std::vector<FileWish> *wishes);
/// The same for several.
QStringList askForFiles(QWidget *parent, const QString &title, const QStringList &kinds);
/// Asks where to write a file of that kind; empty when the user chose nothing. proposed: a folder, or with a name.
QString askForPlace(QWidget *parent, const QString &title, const QString &proposed, const QString &kind);
/// Asks for a picture file; empty when the user chose none.
QString promptPictureFileName(QWidget *parent);
/// Tells that the file chosen there can't be read.
void tellNoPicture(const QString &path);
/// The same as promptPictureFileName for several, in a dialog with that title.
QStringList askForPictures(QWidget *parent, const QString &title);
