/*
 * Leads people through opening, saving and exporting: it asks the questions, fills a KSaveRequest
 * and hands it on. saveByUser replaces the file where it can and otherwise turns to saveAsByUser,
 * which repeats its dialog until target and losses are settled and then takes the way of save or
 * of exportByUser. Saves that fail because of the place lead back to that dialog. SaveFolder
 * remembers a folder for the whole process, while OwnPasswords lives for one dialog and puts back
 * what was typed for an export or a copy.
 */
#include "vyn/application/presentation/file_dialogs.h"

#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/base/notify_records.h"
#include "core/base/real_path.h"
#include "core/layer/document_rights.h"
#include "core/layer/format_guard.h"
#include "core/layer/shell_service.h"
#include "core/markup/document_passwords.h"
#include "core/markup/filter_service.h"
#include "core/runtime/dirs.h"
#include "core/runtime/file_dialog_parameters.h"
#include "core/runtime/name_list.h"
#include "core/runtime/settings.h"
#include "core/runtime/texts.h"
#include "core/store/raw_parts.h"
#include "core/text/embedded_fonts.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/output/background_output.h"
#include "vyn/application/presentation/output/copy_job.h"
#include "vyn/application/presentation/permission.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/presentation/protection.h"
#include "vyn/application/presentation/saving/failure_text.h"
#include "vyn/application/presentation/saving/old_diagrams.h"
#include "vyn/application/presentation/saving/presentation_saving.h"
#include "vyn/application/presentation/serving/server.h"
#include "vyn/io/clipboard/text_formats.h"
#include "vyn/io/compatibility/compatibility_checker.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/passwords.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/signatures.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/titles.h"
#include "vyn/model/text/embedded_font_collector.h"
#include "vyn/model/text/used_fonts.h"
#include "vyn/view/printing/print_page_layout.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <QSet>

using zbase::tv_stdptr;

static QString text(const char *source)
{
    return QCoreApplication::translate("vyn_vyncore", source);
}

/// "L'inégalité", "Dr. Weber": such signs end no phrase.
static bool isWithinPhrase(const QString &title, int at)
{
    constexpr int LongestShortened = 3;
    // Counts the letters directly before the sign. Digits don't count here, though they do after
    // it.
    int letters = 0;
    while (letters < at && title[at - letters - 1].isLetter())
        ++letters;
    const auto isLetter = [&title](int i) { return i < title.size() && title[i].isLetterOrNumber(); };
    // A full stop stays after one to three letters if a blank and then a letter or digit follow.
    // "Dr. Weber" stays whole, while "Results. Next" ends after its seven letters. A full stop at
    // the very end never stays, which fileNameFromTitleText relies on.
    if (title[at] == QLatin1Char('.'))
        return letters && letters <= LongestShortened && at + 1 < title.size() && title[at + 1] == QLatin1Char(' ') && isLetter(at + 2);
    // "COVID-19" stays whole because a letter stands before the hyphen and a digit after it. "3-4"
    // is cut to "3", since no letter comes before.
    return letters && isLetter(at + 1) && QStringLiteral("'’-").contains(title[at]);
}

// Answers the first phrase that isn't blank: signs at the start are skipped, and the first ending
// sign or control character after some text stops it. "Plan: part two" gives "Plan", and a title
// of signs alone gives an empty string.
QString fileNameFromTitleText(QString title)
{
    static const QString ends = QStringLiteral("\r\n\v\f~`@#$%^&-_=+'—([{·‘“〈《「『【〔〖（．［｛￡￥!),.:;?]}¨ˇˉ―‖’”…∶、。〃々〉》」』】〕〗"
                                               "！＂＇），：；？］｀｜｝～￠\\/*\"<>|");
    constexpr int Longest = 100, MostBytes = 200; // file systems count bytes, and the ending needs some
    // Both are taken out without a blank in their place, so words that only a tab parted grow
    // together.
    title.remove(QLatin1Char('\t')).remove(QChar(0x3000));
    QString phrase;
    // The added full stop closes the last phrase; without it, a title that has no ending sign
    // would give nothing.
    title += QLatin1Char('.');
    for (int i = 0; i < title.size(); ++i) {
        const QChar c = title[i];
        if ((!ends.contains(c) && c.category() != QChar::Other_Control) || isWithinPhrase(title, i)) {
            phrase += c;
        } else if (QString name = phrase.trimmed().left(Longest); name.isEmpty()) {
            phrase.clear();
        } else {
            // The cut at 100 units may split a surrogate pair, whose first half then has to go. A
            // hundred Chinese characters of three bytes each take 300 bytes, so 66 of them stay,
            // with 198.
            while (!name.isEmpty() && (name.at(name.size() - 1).isHighSurrogate() || name.toUtf8().size() > MostBytes))
                name.chop(1);
            // Trimmed again, as the cut may have left a blank at the end.
            return name.trimmed();
        }
    }
    return {};
}

/// Empty when no title makes a name for a file. Equations are written in one line.
static QString nameFromTitles(ISlide *slide)
{
    for (VynIndividualShape *title : titlesOf(slide)) {
        drawing::AbstractTextFrame *frame = title->textFrame();
        auto *text = frame && frame->hasText() ? dynamic_cast<KTextStreamBase *>(frame->textstream()) : nullptr;
        const QString name = text ? fileNameFromTitleText(plainTextOf(text, { 0, text->GetLength() - 1 })) : QString();
        if (!name.isEmpty())
            return name;
    }
    return {};
}

/// What people would type: the title of the talk.
static QString defaultFileNameFromDocument(KVPresentation *presentation)
{
    // The name of the source wins over any title and loses only its last ending: "talk.v2.pptx"
    // gives "talk.v2".
    if (const QString source = presentation->saving().source(); !source.isEmpty())
        return QFileInfo(source).completeBaseName();
    ISlide *first = presentation->coreDocument()->slides()->item(0);
    const QString name = first ? nameFromTitles(first) : QString();
    // Without a slide or a usable title, the presentation's own name has to do.
    return name.isEmpty() ? presentation->fullPath() : name;
}

static const NamedText MacrosGetLost { "The following features cannot be saved in macro-free presentations:\n · VB project\n · JS project\nTo save a file "
    "with these features, click No, and then choose a macro-enabled file type in the File Type list.\nTo continue saving as a "
    "macro-free presentation, click Yes.\n" };

static const NamedText OnlyTextStays {
    "When saved as a text file, only the text content in the slide will be retained, and other content will be lost.\n"
    "Are you sure you want to save it in this format ?" };
static const NamedText HiddenStaysToo { "The text of hidden slides will be in the file, too." };
static const NamedText EachSlideIsAFile { "Each slide in your presentation has been saved as a separate file in the folder\n%s ." };

static bool mayBecomeText(KVPresentation *presentation)
{
    // The hint about hidden slides joins the same question, so people answer only once.
    const QString hidden = hasHiddenSlides(presentation->coreDocument()) ? QLatin1String("\n\n") + HiddenStaysToo.text() : QString();
    return presentation->application()->showMessageBox(OnlyTextStays.text() + hidden, BoxYesNo | BoxInformation) == AnswerYes;
}

/// The user may still choose a kind of file that keeps them.
static bool mayLoseMacros(KVPresentation *presentation, int format)
{
    const bool loses = format == FormatPptx || format == FormatPotx || format == FormatPpsx;
    if (!loses || !presentation->coreDocument()->hasVbaProject())
        return true;
    const bool mayGo = presentation->application()->showMessageBox(MacrosGetLost.text(), BoxYesNo | BoxInformation) == AnswerYes;
    // saveByUser asks about losses only while this is false. A No therefore lets the question come
    // again at the next save.
    presentation->saving().areLossesAccepted = mayGo;
    return mayGo;
}

/// Asked once: afterwards it is unsigned, as the file is.
static bool mayLoseSignature(KVPresentation *presentation)
{
    static const NamedText question { "This presentation came with a signature, which nobody has checked here. It holds only for the file as it was, so saving removes it. Do you want to save?" };
    zav::KDTDAtom *record = presentation->coreDocument()->getRecord();
    if (!hasSignatures(record->rawParts()))
        return true;
    // A No leaves the parts as they are, so the next save asks again.
    if (presentation->application()->showMessageBox(question.text(), BoxYesNo | BoxWarning) != AnswerYes)
        return false;
    const TransactionLockGuard unrecorded(presentation->coreDocument(), true);
    zav::RawParts kept = record->rawParts();
    removeSignatures(&kept);
    record->setRawParts(kept);
    return true;
}

/// What people type while they choose a file to export to is meant for that file: the presentation keeps its own.
class OwnPasswords {
public:
    // Has to be made before the dialog opens: hasNewOne compares with what is read here, and
    // putBack returns to it.
    explicit OwnPasswords(KVPresentation *presentation)
        : m_presentation(presentation)
        , m_passwords(passwordsOf(presentation->coreDocument()))
        , m_wasSaved(presentation->isSaved())
    {
        // Without password storage the fields keep their defaults, and hasNewOne and putBack have
        // nothing to do.
        if (!m_passwords)
            return;
        m_open = m_passwords->openPassword();
        m_hint = m_passwords->hint();
        m_keyBits = m_passwords->keyBits();
        m_modify = m_passwords->modifyVerifier();
    }
    // A password that was taken away is no new one: from "a" to "b" is true, from "a" to nothing
    // is false.
    bool hasNewOne() const { return m_passwords && !m_passwords->openPassword().isEmpty() && m_passwords->openPassword() != m_open; }
    void putBack()
    {
        if (!m_passwords)
            return;
        m_passwords->setOpenPassword(m_open);
        m_passwords->setHint(m_hint);
        m_passwords->setKeyBits(m_keyBits);
        m_passwords->setModifyVerifier(m_modify);
        // Only a presentation that counted as saved at the start counts so again; changes that
        // were unsaved before the dialog stay unsaved.
        if (m_wasSaved)
            m_presentation->setSaved(true);
    }

private:
    KVPresentation *const m_presentation;
    const tv_stdptr<IKDocumentPasswords> m_passwords;
    const bool m_wasSaved;
    QString m_open, m_hint;
    int m_keyBits = 0;
    PasswordVerifier m_modify;
};

/// Anybody can read a web page, and other foreign formats as we write them.
static bool mayLosePassword(KVPresentation *presentation, int format)
{
    const auto passwords = passwordsOf(presentation->coreDocument());
    if (!passwords || passwords->openPassword().isEmpty())
        return true;
    // No is the default in this question, so a hasty Enter doesn't write an unlocked file. Web
    // pages get a question of their own below.
    if (format != FormatHtml) {
        const NamedText unlocked("Files of the kind %1 can't keep the password: anybody can read them. Do you want to save without it?");
        const QString question = unlocked.text().arg(QLatin1String(fileType(format)->extension));
        return presentation->application()->showMessageBox(question, BoxYesNo | BoxWarning | BoxSecondDefault) == AnswerYes;
    }
    const QString question
        = NamedText("The following features of your presentation are not going to be saved in HTML format:\n\n").text()
        + NamedText(" · File Encryption\n").text() + NamedText("\n Do you continue to save it as HTML format?").text();
    return presentation->application()->showMessageBox(question, BoxYesNo | BoxInformation) == AnswerYes;
}

/// Every slide as a picture of its own, or the one that is shown. False when the user changed his mind.
static bool askForSlides(KVPresentation *presentation, IKShellService *shell, int *onlySlide)
{
    const int current = printJobOfWindow(presentation).choice.current;
    int count = 0;
    presentation->coreDocument()->slides()->getCount(&count);
    tv_stdptr<IShellDialog> question;
    // A single slide needs no question: the count below two makes the next check answer true.
    if (count == 1)
        *onlySlide = 0;
    // Where nothing can be asked, the export goes on with what onlySlide already holds.
    if (current < 0 || count < 2
        || FAILED(shell->NewDialog(WhichSlidesDialog, nullptr, nullptr, nullptr, nullptr, question.put())))
        return true;
    // The -1 stands for every slide, which exportByUser recognizes by a number below 0. Closing
    // the dialog puts it there too, but then the answer false stops the export.
    const int answer = question->ShowModal();
    *onlySlide = answer == OnlyCurrentSlide ? current : -1;
    return answer == OnlyCurrentSlide || answer == EverySlide;
}

// askAboutLosses passes on the dialog's raw result, so a cancel that equalled one of these would
// count as a choice.
static_assert(SaveAsPptx != int(DialogCancelled) && KeepOldFormat != int(DialogCancelled), "who closes the dialog has chosen nothing");

/// Old formats miss much of what slides have today. Anything but a LossAnswer: the user changed his mind.
static int askAboutLosses(KVPresentation *presentation, IKShellService *shell, int format)
{
    const FileType *type = fileType(format);
    // KeepOldFormat also means that there was nothing to ask, so callers can simply go on.
    if (!type || !type->isForOldPrograms())
        return KeepOldFormat;
    std::vector<KCompatibilityChecker::Line> lines = KCompatibilityChecker::check(presentation->model());
    tv_stdptr<IShellDialog> question;
    // No losses, or no dialog to show them: areLossesAccepted stays as it was, and the next save
    // checks again.
    if (lines.empty() || FAILED(shell->NewDialog(CompatibilityDialog, nullptr, nullptr, nullptr, &lines, question.put())))
        return KeepOldFormat;
    const int answer = question->ShowModal();
    presentation->saving().areLossesAccepted = answer == KeepOldFormat;
    return answer;
}

/// What administrators name, else the options.
static QString usualFolder(KVApplication *application)
{
    zbase::tv_bstr usual;
    _zav_RegQueryValue(RootProduct, u"Local", u"DefOpenSaveDir", usual.put());
    // A relative path from the registry counts from the documents folder, while an absolute one
    // stays as it is, because absoluteFilePath does both.
    return usual.empty() ? application->settings()->text(Setting::DefaultFileLocation) : QDir(zrt::dirs::documents()).absoluteFilePath(usual.toQString());
}

/// Such folders are emptied when the computer starts again.
static bool isTemporary(const QString &folder)
{
    // The slash at the end keeps /tmp2 from passing as part of /tmp. Links are resolved on both
    // sides. A folder that doesn't exist has an empty canonical path, becomes "/" and so doesn't
    // count as temporary.
    const auto whole = [](const QString &path) { return QDir(path).canonicalPath() + QLatin1Char('/'); };
    return whole(folder).startsWith(whole(QDir::tempPath()));
}

/// Where new presentations go: beside the one saved before, unless another usual folder was chosen since.
class SaveFolder {
public:
    static QString of(KVPresentation *presentation)
    {
        // The file of an embedded one lies where nobody finds it.
        // And who may not write there shouldn't be sent there again.
        // One that was renamed is found from the folder above.
        const QString source = presentation->saving().source();
        QString own = QFileInfo(source).path();
        // Climbs to the nearest folder that exists: for /talks/old/deck.pptx with "old" gone, that
        // is /talks.
        while (QDir::isAbsolutePath(own) && !QFileInfo::exists(own))
            own = QFileInfo(own).path();
        // Nor should anything be left among temporary files, where mail programs put what they open, or below a disk that comes back.
        // Nor is a copy of what lies on a server people's own.
        const bool isCopy = own.startsWith(zrt::dirs::userData() + QLatin1Char('/'));
        // All of these must hold; the first that fails leads on to the remembered folder or the
        // usual one.
        if (!source.isEmpty() && !isCopy && !KAxVynServer::isServedFile(source) && QFileInfo(own).isWritable() && !isTemporary(own)
            && !presentation->fileLock().file().isDiskGone(own))
            return own;
        const QString usual = usualFolder(presentation->application());
        // The remembered folder counts only as long as the usual one stays the same. Once that
        // changes, s_last is dropped and the new usual folder is answered.
        if (usual != s_usual)
            s_last.clear();
        s_usual = usual;
        // An empty s_last isn't writable, so this also covers the time before anything was
        // remembered.
        return QFileInfo(s_last).isWritable() && !s_disk.isDiskGone(s_last) ? s_last : usual;
    }
    static void remember(const QString &path)
    {
        // Takes the path of a file and keeps its folder. The facts are read at the same moment, so
        // that a later look can tell whether the disk is still there.
        s_last = QFileInfo(path).path();
        s_disk = FileFacts::of(s_last);
    }

private:
    static QString s_usual, s_last;
    static FileFacts s_disk; ///< of s_last, as it was then
};
QString SaveFolder::s_usual, SaveFolder::s_last;
FileFacts SaveFolder::s_disk;

QString folderOfCopies(KVPresentation *presentation)
{
    const QString folder = SaveFolder::of(presentation);
    // An empty folder would make paths built from it count from the working directory.
    return folder.isEmpty() ? QDir::homePath() : folder;
}

namespace {

// Lets the save box open the password dialog and check a path while it is still on screen. It
// isn't counted and lives on its caller's stack, so nobody may keep the pointer beyond that call.
class KVEncryptSaveDlg final : public zbase::KNonAddRefReleaseUnknown<IEncryptSaveDlgCallback> {
public:
    KVEncryptSaveDlg(IKShellService *shell, KVPresentation *presentation)
        : m_shell(shell)
        , m_presentation(presentation)
    {
    }
    HRESULT QueryInterface(const GUID &id, void **out) override
    {
        *out = id == iidOf<IEncryptSaveDlgCallback>() || id == iidOf<IUnknown>() ? this : nullptr;
        return *out ? S_OK : E_NOINTERFACE;
    }
    // The result tells only whether the dialog could be made, not what people chose there.
    // mayChangeLock therefore looks at the password afterwards.
    HRESULT showEncryptDialog() override
    {
        tv_stdptr<IShellDialog> dialog;
        // The dialog gets the presentation itself and no copy of its passwords, which is why
        // saveAsByUser needs OwnPasswords.
        const HRESULT hr = m_shell->NewDialog(PasswordsDialog, static_cast<IKPresentationInfo *>(m_presentation), nullptr, nullptr, nullptr, dialog.put());
        if (SUCCEEDED(hr))
            dialog->ShowModal();
        return hr;
    }
    bool maySaveTo(const QString &path) override { return m_presentation->saving().maySaveTo(path); }

private:
    IKShellService *const m_shell;
    KVPresentation *const m_presentation;
};

struct Target {
    QString path; ///< empty: the user chose none
    // FormatUnknown where the filter that the dialog names is none of those offered.
    int format = 0;
};
}

/// "deck (2)", or the next one that nothing in the folder is called.
static QString freeName(const QString &folder, const QString &name)
{
    QSet<QString> taken; // a stranger's folder may have any number
    // Names are compared without their last ending, so "deck (2).pdf" takes "deck (2)" from a pptx
    // as well. Hidden files and folders count, too.
    for (const QString &file : QDir(folder).entryList(QDir::AllEntries | QDir::Hidden))
        taken.insert(QFileInfo(file).completeBaseName());
    // Numbers start at 2, as the plain name stands for the first. With "deck (2)" and "deck (3)"
    // taken, the answer is "deck (4)".
    for (int number = 2;; ++number) {
        const QString free = QStringLiteral("%1 (%2)").arg(name).arg(number);
        if (!taken.contains(free))
            return free;
    }
}

// Finds a path for a copy with the given ending and doesn't ask anybody. ending is appended as it
// is, so it has to bring its own full stop.
QString placeOfCopy(KVPresentation *presentation, const QString &ending)
{
    const QFileInfo own(presentation->fullPath());
    const QString folder = folderOfCopies(presentation), name = own.completeBaseName();
    const QFileInfo there(QDir(folder), name + ending);
    // Links are resolved on both sides, so a folder that is reached by another way still counts as
    // the same.
    const bool isBeside = presentation->hasFile() && placeWithoutLinks(folder) == placeWithoutLinks(own.path());
    // Beside the presentation, a file of that name passes for an earlier copy and may be replaced.
    // Elsewhere it may be another's, so "deck.pdf" becomes "deck (2).pdf". Links are avoided in
    // both places; they are asked about separately because exists() is false for a link that leads
    // nowhere.
    const bool mayBeOther = there.isSymLink() || (there.exists() && !isBeside);
    return QDir(folder).filePath((mayBeOther ? freeName(folder, name) : name) + ending);
}

/// path: the name that people gave them all.
static QString folderOfSlides(const QString &path) { return QFileInfo(path).path() + QLatin1Char('/') + QFileInfo(path).completeBaseName(); }

bool mayReplacePictures(KVPresentation *presentation, const QString &folder, const QString &format)
{
    // The star stands where the number of the slide goes, so the pattern finds Slide1, Slide2 and
    // so on with this ending. The translated word is searched for, so pictures named in another
    // language aren't found.
    const QStringList there = QDir(folder).entryList({ text("Slide%1.%2").arg(QStringLiteral("*"), format) }, QDir::Files);
    const QString question = text("There are pictures of slides in this folder. Do you want to replace them?");
    const QString place = placeWithoutLinks(folder); // packed folders bring links to people's own
    // An empty folder needs no question. In the question, No is the default.
    return there.isEmpty()
        || presentation->application()->showMessageBox((place.isEmpty() ? folder : place) + QLatin1Char('\n') + question, BoxYesNo | BoxWarning | BoxSecondDefault) == AnswerYes;
}

/// Administrators may want to know who can read what leaves this desk.
static bool hasWantedReaders(KVPresentation *presentation, IKShellService *shell)
{
    // Readers are demanded only under this one setting; with any other, or with readers named
    // already, the save goes on unasked.
    if (presentation->application()->settings()->number(Setting::SaveFilesAs) != TypeWithReaders || !readersOf(presentation->coreDocument()).isEmpty())
        return true;
    tv_stdptr<IShellDialog> dialog;
    if (SUCCEEDED(shell->NewDialog(ReadersDialog, static_cast<IKPresentationInfo *>(presentation), nullptr, nullptr, nullptr, dialog.put())))
        dialog->ShowModal();
    // Asks the document again instead of trusting the dialog's result: whoever closes it without
    // naming anybody doesn't get on.
    return !readersOf(presentation->coreDocument()).isEmpty();
}

/// wanted: the file that people chose in the dialog before, if there was one.
static Target showSaveAsDialog(KVPresentation *presentation, IKShellService *shell, int preferred, const QString &wanted)
{
    // The empty target looks like a cancelled dialog to saveAsByUser, which then stops. Exports
    // that are asked for directly skip this check.
    if (!isExportFormat(preferred) && !hasWantedReaders(presentation, shell))
        return {};
    std::vector<const FileType *> types = savedTypes();
    if (!readersOf(presentation->coreDocument()).isEmpty()) {
        const bool mayExport = mayDo(presentation, RightExport);
        // Once readers are named, a type stays in the list only if it is an XML package, or if it
        // is an export format and this person may export.
        const auto losesReaders = [=](const FileType *type) { return !isXmlPackage(type->format) && !(mayExport && isExportFormat(type->format)); };
        types.erase(std::remove_if(types.begin(), types.end(), losesReaders), types.end());
    }
    const int asBefore = presentation->hasFile() ? presentation->format()
                                                 : int(formatOfSetting(presentation->application()->settings()->number(Setting::SaveFilesAs)));
    // A macro project can't stay in a pptx, so the dialog begins with pptm unless the caller
    // prefers something else.
    const bool keepsMacros = asBefore == FormatPptx && presentation->coreDocument()->hasVbaProject();
    const int usual = preferred != FormatUnknown ? preferred : keepsMacros ? int(FormatPptm) : asBefore;
    // Answers types.size() for a format that isn't in the list, since find_if then stops at the
    // end.
    const auto place = [&types](int format) {
        return std::find_if(types.begin(), types.end(), [=](const FileType *type) { return type->format == format; }) - types.begin();
    };
    // A format that was taken out of the list falls back on pptx. The index is used on types
    // below, so pptx has to be among them.
    const int index = int(place(usual) < int(types.size()) ? place(usual) : place(FormatPptx));
    KOpenSaveDlgParams::Wishes wishes;
    // In a further round the dialog opens where people were, with the folder and name that they
    // chose last.
    wishes.folder = wanted.isEmpty() ? SaveFolder::of(presentation) : QFileInfo(wanted).path();
    wishes.defaultFileName = wanted.isEmpty() ? defaultFileNameFromDocument(presentation) : QFileInfo(wanted).completeBaseName();
    // Whoever has to save elsewhere shouldn't be led back there.
    const bool mayReplace = !wanted.isEmpty()
        || (presentation->hasFile()
                ? SUCCEEDED(presentation->saving().mayWrite(presentation->fullPath())) && !presentation->fileLock().isChangedByOthers(presentation->fullPath())
                : presentation->saving().origin.isEmpty()
                    || !QFileInfo::exists(wishes.folder + QLatin1Char('/') + wishes.defaultFileName + QLatin1String(types[size_t(index)]->extension)));
    // The name stays if people chose it in an earlier round, if it is the presentation's own file,
    // writable and unchanged by others, or if a new presentation has no origin or no namesake in
    // the folder. Otherwise "deck" is offered as "deck (2)".
    if (!mayReplace)
        wishes.defaultFileName = freeName(wishes.folder, wishes.defaultFileName);
    wishes.filter = dialogFilter(types);
    // The dialog counts its filters from 1, so one is added here and taken off its answer again.
    wishes.filterIndex = index + 1;
    KOpenSaveDlgParams parameters;
    parameters.initSaveParams(wishes);
    KVEncryptSaveDlg encryption(shell, presentation);
    tv_stdptr<IROStringsMap> answer;
    if (shell->InputBox(EncryptedSaveBox, &parameters, answer.put(), &encryption) != InputChosen || !answer)
        return {};
    // Happens as soon as the choice is made, whether or not the save succeeds.
    SaveFolder::remember(mapValue(answer.get(), u"FileNames"));
    // A missing or unreadable index becomes 0, and less one, as size_t, a huge number. The range
    // check below then gives FormatUnknown.
    const size_t chosen = size_t(mapValue(answer.get(), u"FilterIndex").toInt() - 1);
    return { mapValue(answer.get(), u"FileNames"),
        chosen < types.size() ? int(types[chosen]->format) : int(FormatUnknown) };
}

/// Of those that its texts use.
static QStringList fetchedFonts(KPresentation *document)
{
    QStringList names;
    // Without any embedded fonts the list is empty at once, which spares the search through the
    // document's texts.
    for (const QString &name : TxEmbeddedFonts::hasAny() ? usedFonts(document) : QStringList()) {
        if (!TxEmbeddedFonts::familyFor(name).isEmpty())
            names.append(name);
    }
    return names;
}

/// Its file says that it takes fonts along. Of this computer, it may name whatever a stranger wants to have.
static void askToHandOnFonts(KVPresentation *presentation)
{
    KPresentation *document = presentation->coreDocument();
    // Asks only while the document still goes by what its file says and the gate hasn't agreed
    // beforehand.
    if (document->embedFonts() != FontsAsFileSays || Gate::isAllowed(Asker::of(presentation), Wish::TakeFonts, {}))
        return;
    tv_stdptr<IKFontTable> table;
    document->getFontTable(table.put());
    const auto ofFile = KFontTable::broughtTo(table.get());
    const TxEmbeddedFonts::Use brought(ofFile);
    KVynEmbedFontExp fonts(document, true);
    fonts.CachUsedFonts();
    QStringList names;
    for (const auto &[font, characters] : fonts.UsedFonts()) {
        // People carry their own from one computer to another: what lies in the file already stays there unasked.
        const QString name = fonts.fontName(font);
        // Two kinds need no question: fonts with an embedded family, and those that the file
        // already holds for the characters used.
        if (TxEmbeddedFonts::familyFor(name).isEmpty() && !(ofFile && ofFile->holds(name, fonts.GetSubSetStr(font))))
            names.append(name);
    }
    // With nothing to ask, the setting stays as the file has it and is looked at again at the next
    // save.
    if (names.isEmpty())
        return;
    const QVector<Pass> passes = Gate::ask(Asker::of(presentation), Wish::TakeFonts, names); // a question for each 200
    // One refusal is enough: of two passes with one refused, only the fonts that came with the
    // file go along.
    document->setEmbedFonts(std::all_of(passes.begin(), passes.end(), [](const Pass &pass) { return bool(pass); }) ? 1 : OnlyBroughtFonts);
}

/// They are gone when the program ends: whoever opens this one without them sees other letters.
static void askToEmbedFonts(KVPresentation *presentation)
{
    KPresentation *document = presentation->coreDocument();
    // A reference, so that setting it below settles the matter for this presentation and not just
    // for this call.
    bool &isSettled = presentation->saving().areFontsSettled;
    if (document->embedFonts() || isSettled || fetchedFonts(document).isEmpty())
        return;
    // Set before the question, so a No counts as an answer, too, and isn't asked for again.
    isSettled = true;
    IKSettings *settings = presentation->application()->settings();
    const auto shell = presentation->application()->shellService();
    tv_stdptr<IShellDialog> question;
    if (settings->number(Setting::SaveEmbedFontsRemind)) {
        // If there is no shell or no dialog, that counts as No and is stored as the new default.
        const bool embeds = shell && SUCCEEDED(shell->NewDialog(EmbedFontsDialog, settings, nullptr, nullptr, nullptr, question.put()))
            && question->ShowModal() == DialogConfirmed;
        settings->SetValue(Setting::SaveEmbedFontsDefaultOpt, embeds);
    }
    // Read back from the settings, so with the reminder switched off the stored answer still
    // applies, silently.
    if (settings->number(Setting::SaveEmbedFontsDefaultOpt))
        document->setEmbedFonts(1);
}

/// What people were told about; another name or folder helps.
static bool needsOtherPlace(HRESULT hr)
{
    // Any other result ends the save as it is, instead of opening the dialog again.
    constexpr HRESULT reasons[] = { RenameInUse, STG_E_ACCESSDENIED, STG_E_PATHNOTFOUND, STG_E_MEDIUMFULL, STG_E_INVALIDNAME, STG_E_WRITEFAULT,
        SaveWouldLoseWorkOfOthers };
    return std::find(std::begin(reasons), std::end(reasons), hr) != std::end(reasons);
}

// Asks the last questions about the content and then starts the save. S_FALSE means that somebody
// declined and nothing was started. With GoesOn it returns as soon as the save has begun;
// otherwise it waits for the end and answers with that result.
static HRESULT save(KVPresentation *presentation, KSaveRequest &request, SaveWay way)
{
    // An empty path stands for the presentation's own file, and request.format says nothing then.
    const FileType *type = fileType(request.path.isEmpty() ? presentation->format() : request.format);
    if ((!type || !type->isForOldPrograms()) && !settleOldDiagrams(presentation))
        return S_FALSE;
    // A Yes changes the document itself, so this has to come before the start: the file is then
    // written without the signatures.
    if (!mayLoseSignature(presentation))
        return S_FALSE;
    askToHandOnFonts(presentation);
    askToEmbedFonts(presentation);
    if (way == SaveWay::GoesOn) {
        // Runs when a save fails later on. By then request may be gone along with its caller, so
        // the format is copied into the function. It leads back to the dialog just as saveAsByUser
        // does for failures that show at once.
        request.whenFailed = [presentation, format = request.format](HRESULT hr) {
            if (needsOtherPlace(hr))
                saveAsByUser(presentation, SaveWay::GoesOn, format);
        };
    }
    const HRESULT begun = presentation->saving().start(request);
    return FAILED(begun) || way == SaveWay::GoesOn ? begun : presentation->saving().wait();
}

/// The document itself isn't saved by that.
static HRESULT exportByUser(KVPresentation *presentation, IKShellService *shell, KSaveRequest &request)
{
    KVApplication *const application = presentation->application();
    // The pointer is used without a check, so request.format has to be a known type; saveAsByUser
    // makes sure of it with isExportFormat.
    const FileType *type = fileType(request.format);
    // Cases that return have either been declined or been dealt with by a dialog or an add-on.
    // Those that break go on to the job or the direct save below.
    switch (type->way) {
    case FileWay::Pages: {
        if (!mayFixPages(presentation))
            return S_FALSE;
        PdfRequest pages;
        pages.path = request.path;
        pages.openPassword = request.password;
        pages.asSlides = true;
        pages.isOfd = request.format == FormatOfd;
        pages.closesItself = _zav_RegQueryValueI(RootVyn, u"Application Settings", closesItselfKey(pages.isOfd), 0);
        tv_stdptr<IShellDialog> progress;
        // If this dialog can't be made, the pages are written by the direct save at the end.
        if (SUCCEEDED(shell->NewDialog(PdfProgressDialog, static_cast<IKPresentationInfo *>(presentation), nullptr, nullptr,
                &pages, progress.put()))) {
            progress->ShowModal(); // tells what goes wrong
            return S_FALSE;
        }
        break;
    }
    case FileWay::Pictures:
        // Has to come first: the check for pictures to replace depends on whether one slide or all
        // of them are wanted.
        if (!askForSlides(presentation, shell, &request.onlySlide))
            return S_FALSE;
        // The name stood for one file when the dialog asked about it.
        if (request.onlySlide < 0 && !mayReplacePictures(presentation, folderOfSlides(request.path), QFileInfo(request.path).suffix()))
            return S_FALSE;
        break;
    case FileWay::Module:
        if (!mayLosePassword(presentation, request.format))
            return S_FALSE;
        break;
    case FileWay::Text:
        if (!mayBecomeText(presentation))
            return S_FALSE;
        break;
    case FileWay::Document: break;
    case FileWay::Film: {
        // An add-on may have an encoder of its own.
        zavVynServiceVideoExportNotify offer(static_cast<IKApplication *>(application), request.format, request.path);
        // The same notice goes out twice: first to learn whether anybody offers an encoder, then
        // with action 1 to have the film made. Nothing else is written in that case.
        application->FireCoreNotify(&offer);
        if (offer.available) {
            offer.action = 1;
            application->FireCoreNotify(&offer);
            return S_FALSE;
        }
        tv_stdptr<IShellDialog> video;
        // Without the dialog, the film takes the direct way below.
        if (FAILED(shell->NewDialog(ExportVideoDialog, nullptr, nullptr, nullptr, &request.path, video.put())))
            break;
        video->ShowModal();
        return S_FALSE;
    }
    }
    // These run as a job while people go on working. Where nobody attends, the direct save below
    // is used instead, so that the caller gets its result.
    if ((type->way == FileWay::Module || type->way == FileWay::Pictures) && !isUnattended()) {
        QString problem;
        CopyJob *job = startExport(presentation, request, &problem);
        // No job means that the export couldn't begin, and problem says why.
        job ? tellEnd(job) : void(application->showMessageBox(problem, BoxWarning));
        return S_FALSE;
    }
    const HRESULT hr = presentation->save(request);
    if (FAILED(hr)) {
        // Told here and then handed back: unlike a save, an export that fails doesn't reopen the
        // dialog.
        application->showMessageBox(exportFailureText(request.path, hr), BoxWarning);
        return hr;
    }
    if (type->way == FileWay::Pictures && request.onlySlide < 0)
        application->showMessageBox(withNames(EachSlideIsAFile.text(), { folderOfSlides(request.path) }), BoxInformation);
    // S_FALSE after a success, too, because the presentation itself is no more saved than before.
    return S_FALSE;
}

/// Whoever has just typed a password learns that this kind of file has none. Web pages tell it in their own words.
static bool mayGoUnlocked(KVPresentation *presentation, const Target &target)
{
    // Two ways pass unasked: exported pages get the password in their PdfRequest, and for modules
    // mayLosePassword asks.
    const FileWay way = fileType(target.format)->way;
    const QString question = text("“%1” will have no password: files of this kind can't be protected.\nDo you want to go on?");
    return way == FileWay::Pages || way == FileWay::Module
        || presentation->application()->showMessageBox(withFile(question, target.path), BoxYesNo | BoxWarning) == AnswerYes;
}

/// Locked presentations want a password, and whoever leaves them knows it.
static bool mayChangeLock(KVPresentation *presentation, IKShellService *shell, int format)
{
    const auto passwords = passwordsOf(presentation->coreDocument());
    // Only leaving FormatVydj needs a confirmation; a change between two other formats goes
    // through without a word.
    if (format != FormatVydj) {
        const NamedText leaves { "The document format you selected is not consistent with the original format of this document, so do you decide to save the "
            "document in a new mode?" };
        return presentation->format() != FormatVydj || presentation->application()->showMessageBox(leaves.text(), BoxOkCancel | BoxWarning) == AnswerOk;
    }
    // Going to FormatVydj takes a password to open it. If there is none, people are asked for it,
    // and the save stops if there is still none afterwards.
    if (passwords && passwords->openPassword().isEmpty())
        KVEncryptSaveDlg(shell, presentation).showEncryptDialog();
    return passwords && !passwords->openPassword().isEmpty();
}

// Shows the dialog until a target is settled, then exports or saves to it. With FormatUnknown as
// preferred, showSaveAsDialog picks the type to begin with. S_FALSE means that people gave up or
// that an export was dealt with, E_FAIL that there is no shell to ask with.
HRESULT saveAsByUser(KVPresentation *presentation, SaveWay way, int preferred)
{
    const auto shell = presentation->application()->shellService();
    if (!shell)
        return E_FAIL;
    presentation->saving().takeExpected();
    OwnPasswords own(presentation);
    const auto changedHisMind = [&own] {
        own.putBack(); // else the next save would lock the presentation itself
        return S_FALSE;
    };
    Target target;
    int answer = 0;
    do {
        target = showSaveAsDialog(presentation, shell.get(), preferred, target.path);
        if (target.path.isEmpty())
            return changedHisMind();
        // A No opens the dialog again with the path just chosen. continue jumps to the condition
        // at the end of the loop, so answer must differ from KeepOldFormat here for another round
        // to follow.
        if (!mayLoseMacros(presentation, target.format))
            continue;
        if (!mayChangeLock(presentation, shell.get(), target.format))
            return changedHisMind();
        answer = askAboutLosses(presentation, shell.get(), target.format);
        // Goes round once more with pptx as the type and the same base name, so people see the new
        // file name before anything is written.
        if (answer == SaveAsPptx)
            preferred = FormatPptx;
        else if (answer != KeepOldFormat)
            return changedHisMind();
    } while (answer != KeepOldFormat);
    KSaveRequest request;
    // A copy onto the presentation's own file is no copy: for /a/deck.pptx copied to itself,
    // saveAs is true and copy is false.
    request.saveAs = way != SaveWay::Copy || target.path == presentation->fullPath();
    request.copy = request.isOwn = !request.saveAs;
    request.path = target.path;
    request.format = target.format;
    if (isExportFormat(target.format)) {
        const auto passwords = passwordsOf(presentation->coreDocument());
        request.password = passwords && passwords->readers().isEmpty() ? passwords->openPassword() : QString(); // nobody knows that of readers
        // Only a password typed in this dialog raises the question here. For one that was there
        // before, hasNewOne is false, and exportByUser asks where the format calls for it.
        const HRESULT hr = !own.hasNewOne() || mayGoUnlocked(presentation, target) ? exportByUser(presentation, shell.get(), request) : S_FALSE;
        // Not earlier, because mayLosePassword reads the password from the document while
        // exportByUser runs.
        own.putBack();
        return hr;
    }
    const HRESULT hr = save(presentation, request, way);
    // After Save As, a newly typed password belongs to the presentation; after a copy, the old one
    // returns. save waits for copies to end, so nothing is being written any more when the
    // passwords change.
    if (request.copy)
        own.putBack();
    // Begins anew with the same format and fresh OwnPasswords. With GoesOn only failures to start
    // arrive here; later ones come by whenFailed.
    return needsOtherPlace(hr) ? saveAsByUser(presentation, way, target.format) : hr;
}

// Saves over the presentation's own file if it has one that is writable and of a format that can
// be saved and isn't an export. In all other cases it goes on to saveAsByUser. S_FALSE means that
// somebody declined.
HRESULT saveByUser(KVPresentation *presentation, SaveWay way)
{
    presentation->saving().takeExpected();
    if (!presentation->hasFile() && presentation->protection().isKeptElsewhere()) {
        KSaveRequest wish;
        // If FireCoreNotify answers false, the save ends here with the result that stands in the
        // notice. Otherwise it goes on as usual.
        zavNoLandDocSaveNotify keeper(presentation, &wish);
        if (!presentation->FireCoreNotify(&keeper))
            return keeper.result;
    }
    const bool canReplace
        = presentation->hasFile() && !presentation->IsReadOnly() && canSaveFormat(presentation->format())
        && !isExportFormat(presentation->format());
    // canReplace is false for such a file, so OK leads to the dialog at the end.
    if (presentation->hasFile() && presentation->IsReadOnly()) {
        const QString why = QCoreApplication::translate("KxApplication",
            "%1 is read-only. If you want to save a copy, click OK, then give a new name for this file in the Save As dialog "
            "box.");
        if (presentation->application()->showMessageBox(withFile(why, presentation->fullPath()), BoxOkCancel | BoxWarning) != AnswerOk)
            return S_FALSE;
    }
    const auto shell = presentation->application()->shellService();
    // Once losses are accepted, later saves go through without these questions.
    if (canReplace && shell && !presentation->saving().areLossesAccepted) {
        // A No is taken as the wish to keep the macros, so the dialog opens with pptm chosen.
        if (!mayLoseMacros(presentation, presentation->format()))
            return saveAsByUser(presentation, way, FormatPptm);
        const int answer = askAboutLosses(presentation, shell.get(), presentation->format());
        // Anything but the two known answers, such as closing the dialog, saves nothing.
        if (answer != KeepOldFormat)
            return answer == SaveAsPptx ? saveAsByUser(presentation, way, FormatPptx) : S_FALSE;
    }
    // Left without a path, which save takes for the presentation's own file and format.
    KSaveRequest request;
    const HRESULT saved = canReplace ? save(presentation, request, way) : S_OK;
    // Without a file to replace, saved is only a filler and isn't looked at. The dialog also
    // follows when replacing failed for a reason that another place may cure.
    return canReplace && !needsOtherPlace(saved) ? saved : saveAsByUser(presentation, way, FormatUnknown);
}

/// Where somebody opened a file last, else the usual one.
static QString lastFolder(KVApplication *application)
{
    const QString last = application->settings()->text(Setting::LastOpenFilePath);
    // The folder may have gone or lie on a disk that isn't there now; then the usual one is
    // answered.
    return QFileInfo(last).isDir() ? last : usualFolder(application);
}

/// Everything, all presentations, then kind by kind.
static QString buildOpenFileFilter()
{
    // Descriptions and patterns take turns, and the patterns of one entry are parted by
    // semicolons. The common files have to stay second, because runOpenDialog chooses them by the
    // number 2.
    QStringList entries { text("All Files"), QStringLiteral("*.*"), text("Common Files"), openPatterns().join(QLatin1Char(';')) };
    for (const FileType *type : openedTypes())
        entries << text(type->description) << type->patterns().join(QLatin1Char(';'));
    return entries.join(QLatin1Char('|'));
}

namespace {
struct ChosenFiles {
    QStringList paths; ///< empty for nothing
    bool readOnly = false;
};
}

// Shows the box for opening files and takes its answer apart. A cancelled box, a missing shell and
// a missing answer all give an empty list.
static ChosenFiles askForFiles(KVApplication *application, const KOpenSaveDlgParams::Wishes &wishes, bool offersReadOnly = false)
{
    const auto shell = application->shellService();
    KOpenSaveDlgParams parameters;
    parameters.initOpenParams(wishes);
    if (offersReadOnly)
        parameters.addString(QStringLiteral("OffersReadOnly"), QStringLiteral("1"));
    tv_stdptr<IROStringsMap> answer;
    if (!shell || shell->InputBox(OpenFileBox, &parameters, answer.put()) != InputChosen || !answer)
        return {};
    // A single file called "a;b.pptx" exists under the whole text and stays one path.
    // "/x/a.pptx;/x/b.pptx" doesn't exist as a whole and becomes two.
    const QString chosen = mapValue(answer.get(), u"FileNames");
    // Options is a set of bits, so it is masked and not compared; without an answer it reads as 0
    // and the files open for writing.
    constexpr int AsReadOnly = 1;
    // A name may hold what stands between several.
    return { QFileInfo::exists(chosen) ? QStringList(chosen) : chosen.split(QLatin1Char(';'), Qt::SkipEmptyParts),
        bool(mapValue(answer.get(), u"Options").toInt() & AsReadOnly) };
}

// kinds is a filter in the form that the dialog takes, descriptions and patterns parted by bars;
// when it is empty, all files are offered.
QString chooseAnyFile(KVApplication *application, const QString &title, const QString &kinds)
{
    KOpenSaveDlgParams::Wishes wishes;
    wishes.title = title;
    wishes.folder = lastFolder(application);
    wishes.filter = kinds.isEmpty() ? text("All Files") + QStringLiteral("|*.*") : kinds;
    // For a cancelled box, value(0) of the empty list gives an empty string.
    return askForFiles(application, wishes).paths.value(0);
}

HRESULT runOpenDialog(KVApplication *application)
{
    KOpenSaveDlgParams::Wishes wishes;
    wishes.title = text("Open");
    wishes.folder = lastFolder(application);
    wishes.filter = buildOpenFileFilter();
    wishes.filterIndex = 2;
    wishes.options = KOpenSaveDlgParams::SeveralFiles;
    const ChosenFiles chosen = askForFiles(application, wishes, true);
    VynOpenArgs args;
    args.readOnly = chosen.readOnly;
    for (const QString &path : chosen.paths) {
        // Set for every path in turn, so the folder of the last one stays.
        application->settings()->setText(Setting::LastOpenFilePath, QFileInfo(path).path());
        application->presentations()->startOpening(path, args);
    }
    // S_OK says that files were chosen, not that they could be opened.
    return chosen.paths.isEmpty() ? S_FALSE : S_OK;
}
