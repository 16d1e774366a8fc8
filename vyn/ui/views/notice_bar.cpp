/*
 * Shows a strip with one notice about a presentation at a time, along with a button where
 * something can be done about it. The notices belong to the presentation, not to the bar: a change
 * of them leads to showNext, which picks the first kind in their map and finds its text and button
 * in kRows. A click runs the function of that row, which takes the notice away itself once the
 * matter is settled. Some checks run once from the event loop after construction, and a timer
 * keeps looking whether others have saved or locked the file.
 */
#include "vyn/model/slides/slide_resize.h"
#include "vyn/ui/views/notice_bar.h"

#include "core/app/dialog/message_box.h"
#include "core/app/speech/speech.h"
#include "core/app/style/style.h"
#include "core/base/files.h"
#include "core/base/strings.h"
#include "core/drawing/picture_tools.h"
#include "core/drawing/shape.h"
#include "core/layer/document_rights.h"
#include "core/layer/shell_service.h"
#include "core/runtime/name_list.h"
#include "core/runtime/product.h"
#include "core/runtime/texts.h"
#include "core/runtime/thread_pool.h"
#include "core/store/raw_parts.h"
#include "core/text/embedded_fonts.h"
#include "vyn/application/application.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/file_dialogs.h"
#include "vyn/application/presentation/permission.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/presentation/protection.h"
#include "vyn/application/presentation/serving/server.h"
#include "vyn/automation/shapes/media/links.h"
#include "vyn/automation/shapes/media/web_pictures.h"
#include "vyn/automation/shapes/pictures.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/insert/insert.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/document/personal_data.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/comment_authors.h"
#include "vyn/model/slides/flash_objects.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QHBoxLayout>
#include <QLabel>
#include <QPointer>
#include <QPushButton>
#include <QTextDocumentFragment>
#include <QTimer>
#include <QToolButton>

namespace {

constexpr int LookEvery = 5000; // milliseconds

/// What a notice says, and what its button does.
struct Row {
    KPresentationNotices::Kind kind;
    const char *text; ///< %1: the file
    // Null where nothing can be done; the button is hidden then, and act is null as well.
    const char *button;
    void (*act)(KVPresentation *);
};

void showDamage(KVPresentation *presentation)
{
    // The text kept with this notice holds the details for the box, while the bar itself shows
    // only the file's name.
    const auto &all = presentation->notices().all();
    if (const auto damage = all.find(KPresentationNotices::Damaged); damage != all.end())
        presentation->application()->showMessageBox(damage->second, BoxWarning);
}

void saveElsewhere(KVPresentation *presentation)
{
    saveAsByUser(presentation);
}

/// As it is now, read-only only if others still work on it.
void openNewer(KVPresentation *presentation)
{
    // The bar with the button goes with the presentation.
    QTimer::singleShot(0, &presentation->notices(), [held = zbase::tv_stdptr<KVPresentation>(presentation)] {
        // The captured pointer keeps the presentation alive through Close, so application and path
        // can be read here and used after it.
        KVApplication *application = held->application();
        const QString path = held->fullPath();
        NewerFileQuestion question(held.get(), true);
        // A listener may refuse, and then the older version simply stays open.
        if (!held->FireCoreNotify(&question))
            return;
        // Looks twice on purpose: noticeLostFile can turn a saved presentation into an unsaved
        // one, and only then is a backup needed.
        if (held->isSaved()) {
            held->noticeLostFile();
            if (!held->isSaved()) // his own work goes to the backups
                held->autoSave().backUp();
        }
        // Unless closing succeeds entirely, nothing is opened, so the same file isn't open twice.
        if (held->Close(VARIANT_FALSE) != S_OK)
            return;
        VynOpenArgs args;
        // Asked after Close, so that a lock of the presentation that is being replaced doesn't
        // make the new one read-only.
        args.isOnlyForReading = !_XFileCanLockForRW(wstr(path));
        if (args.isOnlyForReading)
            args.takenBy = fileLockOwner(path);
        application->presentations()->startOpening(path, args);
    });
}

/// Beside the part, which stays where people have changed it or give up waiting.
void openAll(KVPresentation *presentation)
{
    VynOpenArgs args;
    args.takesAll = true;
    // The text of this notice is the path of the whole file, which may differ from the
    // presentation's own path. at() needs the notice to exist; the button that leads here is shown
    // only while it does.
    const QString path = presentation->notices().all().at(KPresentationNotices::Shortened);
    // The file of what is inside a slide goes with that, and what people saved there.
    args.untitled = KAxVynServer::isServedFile(path);
    args.displayName = presentation->fullPath();
    presentation->application()->presentations()->startOpening(path, args, [part = zbase::tv_stdptr<KVPresentation>(presentation), isInside = args.untitled](KVPresentation *whole) {
        // The whole is null when opening failed. For a file from inside a slide, the protection
        // flags have to be carried over from the part.
        if (whole && isInside)
            whole->protection().setFlags(part->protection().flags());
        // The part closes only once the whole is open and nothing in the part is unsaved;
        // otherwise both stay.
        if (whole && part->isSaved())
            part->Close(VARIANT_FALSE);
    });
}

/// As fine as good screens show them: the new ones that the notice is about.
void makePicturesSmaller(KVPresentation *presentation)
{
    const std::vector<drawing::BlipAtomPtr> &large = presentation->notices().largePictures();
    std::vector<drawing::AbstractShape *> pictures;
    // Compares the picture data by address, not by content. One picture shown on three slides is
    // therefore found three times, and all three shapes are handed over together.
    visitAllShapes(presentation->coreDocument(), [&](drawing::AbstractShape *shape) {
        const auto isShown = [atom = shape->isPicture() ? shape->picture().blip().blipAtom() : nullptr](const drawing::BlipAtomPtr &one) { return one.get() == atom; };
        if (shape->isPicture() && std::any_of(large.begin(), large.end(), isShown))
            pictures.push_back(shape);
    });
    // With no such shape left, the notice goes without compressing anything. S_FALSE is the one
    // result that leaves it in place for another try.
    if (pictures.empty() || compressPictures(pictures, { dotsOnScreens(presentation->coreDocument()) }) != S_FALSE)
        presentation->notices().remove(KPresentationNotices::LargePictures);
}

/// With whole paths, before anything is read.
void showLinks(KVPresentation *presentation)
{
    // Both notices lead to the same dialog, so opening it answers both.
    for (const auto kind : { KPresentationNotices::HasLinks, KPresentationNotices::LostSlide })
        presentation->notices().remove(kind);
    runDialog(EditLinksDialog, nullptr);
}

void loadWebPictures(KVPresentation *presentation)
{
    // The names of the servers come from the notice's text, so this has to happen before the
    // notice is removed.
    const QVector<Pass> servers = KImgDownLoadMgr::askForServers(presentation, presentation->notices().all().at(KPresentationNotices::WebPictures));
    KVynOleLinks(presentation).Update(Asker::of(presentation), KImgDownLoadMgr::hiddenPictures(presentation));
    presentation->notices().remove(KPresentationNotices::WebPictures);
    // No pass from the question means that no picture is requested; the notice is gone
    // nevertheless.
    if (!std::any_of(servers.begin(), servers.end(), [](const Pass &server) { return bool(server); }))
        return;
    auto *loading = new KImgDownLoadMgr(presentation, NetworkPermit::forTheWeb(servers));
    // The notices are the context of this connection. When they go with the presentation, Qt drops
    // the connection, and the bare pointer captured here is not used any more.
    QObject::connect(loading, &KImgDownLoadMgr::finished, &presentation->notices(), [presentation](const QString &failure) {
        if (!failure.isEmpty())
            presentation->application()->showMessageBox(failure, BoxWarning);
    });
    loading->requestAll();
}

/// Texts in them show other ones here.
void noteRefusedFonts(KVPresentation *presentation)
{
    // The missing fonts are gathered only if at least one font was refused at all.
    QStringList refused = TxEmbeddedFonts::hasRefused() ? presentation->missingFonts() : QStringList();
    const auto isOther = [](const QString &name) { return !TxEmbeddedFonts::isRefused(name); };
    // Keeps the names that are both missing and refused: of A, B and C missing with only B
    // refused, the notice names B. A refused font that is installed here needs no notice.
    refused.erase(std::remove_if(refused.begin(), refused.end(), isOther), refused.end());
    if (!refused.isEmpty())
        presentation->notices().add(KPresentationNotices::RefusedFonts, nameList(refused, true));
}

/// What objects and charts show of other files is read anew if the user says so: anybody could have named those files.
void checkLinks(KVPresentation *presentation, bool mayAsk)
{
    static const NamedText question {
        "<p><b>Qiv Office has identified a potential security concern.</b></p><p>This presentation contains links to other "
        "files.</p><p>&bull;If you update the links, Qiv Presentation will attempt to retrieve the latest information.<br>&bull;If you don't "
        "update the links, Qiv Presentation will use the previous information.</p><p>Note that file links can be used to access and share "
        "confidential information without your permission and possibly perform other harmful actions. Do not update the links if you do not "
        "trust the source of this presentation.</p>" },
        missing { "Objects in this document contain links to files that cannot be found. The linked information will not be updated." },
        missingChart { "The linked file is not available." };
    constexpr auto Links = KPresentationNotices::HasLinks;
    KPresentationNotices &notices = presentation->notices();
    const KVynOleLinks all(presentation);
    const auto has = [&all](links::Kind kind) { return !all.CollectAutomaticLinks(kind).empty(); };
    if (notices.isSettled(Links))
        return;
    notices.settle(Links); // further windows don't ask again, and nobody is asked about links of his own
    if (!has(links::Kind::Object) && !has(links::Kind::Chart))
        return;
    // Looked up once and kept for the rest of the program's run. Where it is set, links are
    // updated without a notice, a question or a message about failures.
    static const bool isSilent = zrt::product::isSupported(QStringLiteral("DisableUpdateExternalDataLinkDialog"));
    if (!isSilent) {
        // Added before the question, so that it remains when the user says no or can't be asked,
        // and the links can still be reached from the bar.
        notices.add(Links);
        const auto asks = [] {
            // The translated text is HTML, but the box gets plain text, in which the paragraphs
            // and breaks become new lines. The second button, which leaves the links alone, is the
            // default.
            return zMessageBox(nullptr, QTextDocumentFragment::fromHtml(question.text()).toPlainText(), {}, BoxYesNo | BoxWarning | BoxSecondDefault | BoxOfStranger,
                { QCoreApplication::translate("KxVynDrTipWidget", "Update Links"), QCoreApplication::translate("KxVynDrTipWidget", "Don't Update") });
        };
        // The box lets other events run, so the presentation may be closed while it is open. The
        // guard is tested last in the condition below, after the answer, and before the notices
        // are touched again.
        const QPointer<KPresentationNotices> alive(&notices);
        if (!mayDo(presentation, RightEdit) || !mayAsk || asks() != AnswerYes || !alive)
            return;
        notices.remove(Links);
    }
    const Asker asker = Asker::of(presentation);
    // S_FALSE from the objects skips the charts. It isn't a failure code, so no message about
    // missing files follows either.
    const HRESULT ofObjects = all.Update(asker, all.CollectAutomaticLinks(links::Kind::Object)),
                  ofCharts = ofObjects == S_FALSE ? S_OK : all.Update(asker, all.CollectAutomaticLinks(links::Kind::Chart)); // one no is enough
    if (FAILED(ofObjects) && !isSilent)
        presentation->application()->showMessageBox(missing.text(), BoxWarning);
    if (FAILED(ofCharts) && !isSilent)
        presentation->application()->showMessageBox(missingChart.text(), BoxWarning);
}

void keepTheNames(KVPresentation *presentation)
{
    presentation->notices().remove(KPresentationNotices::Nameless);
    zav::KDTDAtom *record = presentation->coreDocument()->getRecord();
    zav::RawParts kept = record->rawParts();
    // Works on a copy of the record's parts, which has to be set back to take effect.
    keepNames(kept);
    record->setRawParts(kept);
    // The choice reaches the file only by saving, so the presentation must count as changed.
    presentation->setSaved(false);
}

void choosePassword(KVPresentation *presentation)
{
    runDialog(PasswordsDialog, static_cast<IKPresentationInfo *>(presentation));
    // The dialog may be left without setting anything; the notice goes only if there is a password
    // now.
    if (hasOpenPassword(presentation->coreDocument()))
        presentation->notices().remove(KPresentationNotices::Unlocked);
}

// The texts are only marked for translation here, and showNext translates them. Their context has
// to stay the name of the widget class, or tr() finds nothing. The order of the rows doesn't
// decide what is shown first; the order of kinds in the map of notices does.
constexpr Row kRows[] = {
    { KPresentationNotices::Damaged, QT_TRANSLATE_NOOP("KxVynDrTipWidget", "“%1” is damaged. You see what could be read."),
        QT_TRANSLATE_NOOP("KxVynDrTipWidget", "Details…"), showDamage },
    { KPresentationNotices::Shortened, QT_TRANSLATE_NOOP("KxVynDrTipWidget", "“%1” holds so much that you see only a part of it."),
        QT_TRANSLATE_NOOP("KxVynDrTipWidget", "Open All of It"), openAll },
    { KPresentationNotices::Taken, QT_TRANSLATE_NOOP("KxVynDrTipWidget", "%1 works on this presentation now. Save yours under another name."),
        QT_TRANSLATE_NOOP("KxVynDrTipWidget", "Save As…"), saveElsewhere },
    { KPresentationNotices::Ends, QT_TRANSLATE_NOOP("KxVynDrTipWidget", "After %1, you can't open this presentation any more."), nullptr, nullptr },
    { KPresentationNotices::Outdated,
        QT_TRANSLATE_NOOP("KxVynDrTipWidget", "Others have saved “%1” since you opened it. You see the older version."),
        QT_TRANSLATE_NOOP("KxVynDrTipWidget", "Open the Newer One"), openNewer },
    { KPresentationNotices::Converted,
        QT_TRANSLATE_NOOP("KxVynDrTipWidget", "“%1” was converted. Save your work as a presentation; the file stays as it is."),
        QT_TRANSLATE_NOOP("KxVynDrTipWidget", "Save As…"), saveElsewhere },
    { KPresentationNotices::Free, QT_TRANSLATE_NOOP("KxVynDrTipWidget", "Nobody else works on “%1” any more."),
        QT_TRANSLATE_NOOP("KxVynDrTipWidget", "Open It to Edit"), openNewer },
    { KPresentationNotices::ReadOnly,
        QT_TRANSLATE_NOOP("KxVynDrTipWidget", "“%1” can only be read. Save changes under another name."),
        QT_TRANSLATE_NOOP("KxVynDrTipWidget", "Save As…"), saveElsewhere },
    { KPresentationNotices::HasMacros,
        QT_TRANSLATE_NOOP("KxVynDrTipWidget", "“%1” brings macros of another program. They don't run, and stay in the file."), nullptr,
        nullptr },
    { KPresentationNotices::Nameless, QT_TRANSLATE_NOOP("KxVynDrTipWidget", "Saving “%1” takes people's names off its comments and properties."),
        QT_TRANSLATE_NOOP("KxVynDrTipWidget", "Keep the Names"), keepTheNames },
    { KPresentationNotices::Unlocked, QT_TRANSLATE_NOOP("KxVynDrTipWidget", "“%1” has a password. What you make of it has none."),
        QT_TRANSLATE_NOOP("KxVynDrTipWidget", "Set a Password…"), choosePassword },
    { KPresentationNotices::HasLinks,
        QT_TRANSLATE_NOOP("KxVynDrTipWidget", "“%1” shows what other files held once. Nothing is read from them unless you say so."),
        QT_TRANSLATE_NOOP("KxVynDrTipWidget", "Links to Files…"), showLinks },
    { KPresentationNotices::LostSlide,
        QT_TRANSLATE_NOOP("KxVynDrTipWidget", "What this presentation shows of “%1” can't be found there. It stays as it is."),
        QT_TRANSLATE_NOOP("KxVynDrTipWidget", "Links to Files…"), showLinks },
    { KPresentationNotices::WebPictures,
        QT_TRANSLATE_NOOP("KxVynDrTipWidget", "Some pictures, sounds or films come from %1. Nothing is loaded from there unless you say so."),
        QT_TRANSLATE_NOOP("KxVynDrTipWidget", "Load"), loadWebPictures },
    { KPresentationNotices::RefusedFonts,
        QT_TRANSLATE_NOOP("KxVynDrTipWidget", "The file brings fonts that nobody else may write with: %1. Texts show others instead."),
        nullptr, nullptr },
    { KPresentationNotices::FlashObjects,
        QT_TRANSLATE_NOOP("KxVynDrTipWidget", "“%1” has Flash objects, which don't play. Films and moving pictures do."), nullptr, nullptr },
    { KPresentationNotices::LargePictures,
        QT_TRANSLATE_NOOP("KxVynDrTipWidget", "The new pictures are larger than needed (%1). Making them smaller changes nothing that you see."),
        QT_TRANSLATE_NOOP("KxVynDrTipWidget", "Compress Pictures"), makePicturesSmaller },
};

}

// The bar begins with the notices that the presentation already has and then follows their
// changes. The later checks are tied to the notices rather than to the bar, so they lapse when the
// presentation goes.
KxVynDrTipWidget::KxVynDrTipWidget(KVPresentation *presentation, QWidget *parent)
    : QWidget(parent)
    , m_presentation(presentation)
    , m_text(new QLabel(this))
    , m_button(new QPushButton(this))
    , m_reading(this, 1000, ReadingTime::Anything)
{
    QPalette colors = palette();
    // Ground and text are both fixed, so the text stays readable whatever colors the rest of the
    // program uses.
    colors.setColor(QPalette::Window, QColor(0xFF, 0xF4, 0xCE));
    colors.setColor(QPalette::WindowText, QColor(0x33, 0x33, 0x33));
    setPalette(colors);
    setAutoFillBackground(true);
    auto *close = new QToolButton(this);
    close->setText(QStringLiteral("\u2715"));
    close->setToolTip(tr("Close"));
    close->setAutoRaise(true);
    colors.setColor(QPalette::ButtonText, colors.color(QPalette::WindowText)); // it has no ground of its own
    close->setPalette(colors);
    auto *row = new QHBoxLayout(this);
    row->setContentsMargins(px(12), px(4), px(8), px(4));
    m_text->setWordWrap(true);
    row->addWidget(m_text, 1);
    row->addWidget(m_button);
    row->addStretch();
    row->addWidget(close);
    // Whoever types goes on typing after a click.
    for (QWidget *widget : std::initializer_list<QWidget *> { m_button, close })
        widget->setFocusPolicy(Qt::TabFocus);
    KPresentationNotices *notices = &presentation->notices();
    connect(notices, &KPresentationNotices::changed, this, &KxVynDrTipWidget::showNext);
    // The button can be clicked only while the bar is visible, that is, while there is a first
    // notice to take. Removing it brings up the next one.
    connect(close, &QToolButton::clicked, this, [notices] { notices->remove(notices->all().begin()->first); });
    connect(m_button, &QPushButton::clicked, this, [this] {
        const KPresentationNotices::Kind kind = m_presentation->notices().all().begin()->first;
        for (const Row &row : kRows) {
            // Leaves the loop at once, because the function may have removed the notice or closed
            // the presentation.
            if (row.kind == kind)
                return row.act(m_presentation);
        }
    });
    showNext();
    // Each look starts the timer anew when it is done, so a slow server can't make looks pile up.
    m_looking.setSingleShot(true);
    connect(&m_looking, &QTimer::timeout, this, &KxVynDrTipWidget::lookForNewer);
    m_looking.start(LookEvery);
    // The window may stay for a while, as behind a question.
    connect(notices, &QObject::destroyed, &m_looking, &QTimer::stop);
    // Who opens files by script is told, but not asked.
    const bool mayAsk = presentation->application()->shellService().get();
    // Waits for the event loop, as checkLinks may open a box, which must not happen while the bar
    // is still being built. Qt drops the call if the notices are gone by then, which keeps the
    // bare pointer valid.
    QTimer::singleShot(0, notices, [presentation, mayAsk] {
        if (!presentation->coreDocument())
            return; // scripts open and close within a moment
        KImgDownLoadMgr::noteWaitingPictures(presentation);
        noteRefusedFonts(presentation);
        if (hasFlashObjects(presentation->coreDocument()))
            presentation->notices().add(KPresentationNotices::FlashObjects);
        // Stands last because its question may outlast the presentation; nothing after it uses the
        // pointer.
        checkLinks(presentation, mayAsk);
    });
    // The bar of a second window may live a moment longer than the presentation.
    QTimer::singleShot(0, notices, [bar = QPointer<KxVynDrTipWidget>(this)] {
        if (bar)
            bar->tellOfLostNames();
    });
}

void KxVynDrTipWidget::setWanted(bool wanted)
{
    // Changes only whether the bar may be seen; the notices stay as they are and appear when it is
    // wanted again.
    m_isWanted = wanted;
    showNext();
}

void KxVynDrTipWidget::lookForNewer()
{
    tellOfLostNames();
    // Its server may be silent.
    inBackground(&m_presentation->notices(), [this, alive = QPointer<QObject>(this), path = m_presentation->fullPath()]() -> std::function<void()> {
        // This part asks the file system and touches neither the bar nor the presentation, so the
        // path was copied beforehand. The function it returns does the rest, once it knows that
        // the bar still exists.
        const QFileInfo file(path);
        const QDateTime saved = file.lastModified();
        // A file that can't be written can't be locked for writing either, so a failed lock says
        // something about other people only if the file is writable.
        const bool isTaken = file.isWritable() && !_XFileCanLockForRW(wstr(path));
        // An empty name means that the file is free. If it is taken but the owner is unknown,
        // “Somebody” stands in, so that it isn't mistaken for free.
        const QString user = !isTaken ? QString() : fileLockOwner(path).isEmpty() ? tr("Somebody") : fileLockOwner(path);
        return [this, alive, path, saved, user] {
            if (!alive)
                return;
            // Comes before the other exits, so that looking goes on whatever this look has found.
            m_looking.start(LookEvery);
            // The presentation may have been saved under another name meanwhile; then the answer
            // is about a file that no longer matters.
            if (path != m_presentation->fullPath())
                return;
            tellWhoHasIt(user);
            // A time that was already told isn't told again, so a notice that the user closed
            // returns only after another save. A file changed by this program itself doesn't
            // count.
            if (saved == m_told || m_presentation->autoSave().isRecovering() || !m_presentation->fileLock().isChangedByOthers(path))
                return;
            m_told = saved;
            m_presentation->notices().add(KPresentationNotices::Outdated);
        };
    }, m_presentation->fullPath());
}

void KxVynDrTipWidget::tellWhoHasIt(const QString &user)
{
    KPresentationNotices &notices = m_presentation->notices();
    // Remembers the new state while comparing it with the old one. Only a change acts, so a notice
    // that was closed doesn't come back at the next look.
    const bool isTaken = !user.isEmpty(), wasTaken = std::exchange(m_wasTaken, isTaken);
    if (isTaken == wasTaken)
        return;
    // Who reads waits for it; who works on it may have been away for long.
    const bool isReader = m_presentation->IsReadOnly();
    // For someone who edits, a lock by others brings the notice and its end takes it away. For a
    // reader the notice is removed in either case, as the lines below tell him of the opposite:
    // that the file has become free.
    isTaken && !isReader ? notices.add(KPresentationNotices::Taken, user) : notices.remove(KPresentationNotices::Taken);
    // When a lock ends, the reader hears that he may open the file to edit; when the next person
    // takes it, that offer goes again.
    if (isReader)
        isTaken ? notices.remove(KPresentationNotices::Free) : notices.add(KPresentationNotices::Free);
}

void KxVynDrTipWidget::tellOfLostNames()
{
    KPresentationNotices &notices = m_presentation->notices();
    KPresentation *document = m_presentation->coreDocument();
    zbase::tv_stdptr<ICommentAuthors> authors;
    // The document is tested first, since it can be gone already. The settled state comes next,
    // which makes the repeated calls from the timer cheap.
    if (!document || notices.isSettled(KPresentationNotices::Nameless) || !staysNameless(document->getRecord()->rawParts())
        || FAILED(document->getCommentAuthors(authors.put())) || !authors)
        return;
    for (int i = 0; i < authors->Count(); ++i) {
        zbase::tv_stdptr<ICommentAuthor> author;
        // Authors that can't be read or have no real name lose nothing by saving. The first one
        // with a name is enough for the notice.
        if (FAILED(authors->Item(i, author.put())) || toQString(author->GetName()) == QLatin1String(kNamelessAuthor))
            continue;
        notices.settle(KPresentationNotices::Nameless); // once is enough
        return notices.add(KPresentationNotices::Nameless);
    }
}

void KxVynDrTipWidget::showNext()
{
    const auto &all = m_presentation->notices().all();
    m_wasTaken = m_wasTaken || all.count(KPresentationNotices::Taken); // when it was opened, and maybe not any more at the first look
    // Has to be read before setVisible changes it: it tells below whether the bar has only now
    // appeared.
    const bool wasHidden = isHidden();
    setVisible(m_isWanted && !all.empty());
    for (const Row &row : kRows) {
        // Of all rows only that of the first notice passes. Without notices none does, and the
        // hidden bar keeps its old text.
        if (all.empty() || row.kind != all.begin()->first)
            continue;
        // For these kinds %1 stands for what the notice carries, such as the person who has the
        // file, and not for the presentation's own name.
        const bool isAboutOther = row.kind == KPresentationNotices::Taken || row.kind == KPresentationNotices::Converted || row.kind == KPresentationNotices::LostSlide
            || row.kind == KPresentationNotices::Unlocked;
        // Here the notice carries a finished phrase, such as a size or a list of names, which goes
        // into the text unchanged.
        const bool hasOwnText = row.kind == KPresentationNotices::LargePictures || row.kind == KPresentationNotices::WebPictures || row.kind == KPresentationNotices::RefusedFonts || row.kind == KPresentationNotices::Ends;
        const QString somebody = tr("Somebody"), own = all.begin()->second.isEmpty() ? somebody : all.begin()->second;
        // Mostly the bare file name of the presentation. A shortened one takes it from the path in
        // its notice, as that is the file with everything in it.
        const QString name = isAboutOther ? own : QFileInfo(row.kind == KPresentationNotices::Shortened ? own : m_presentation->fullPath()).fileName();
        // Real names go through nameList and withNames. “Somebody” isn't a name, so it is put in
        // as a plain word.
        const QString text = hasOwnText || name == somebody ? tr(row.text).arg(own) : withNames(tr(row.text), { nameList({ name }) });
        // Spoken only when the bar appears or its text changes; otherwise each unrelated change of
        // the notices would have the same text read out again.
        if (m_isWanted && (wasHidden || text != m_text->text()))
            speech::say(text);
        // The time for reading begins anew under the same condition, so a repeated call doesn't
        // prolong it.
        if (wasHidden || text != m_text->text())
            m_reading.begin();
        m_text->setText(text);
        m_text->setMaximumWidth(m_text->fontMetrics().size(0, text).width() + px(4)); // the button follows it
        m_button->setText(row.button ? tr(row.button) : QString());
        // A null text hides the button, so the empty label set above is never seen.
        m_button->setVisible(row.button);
    }
}
