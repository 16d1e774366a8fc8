/*
 * Runs one modeless dialog in two forms, Find and Replace, which setReplacing switches between.
 * The controls hold what is wanted; wanted() gathers them into a matcher for each action, and
 * m_search keeps its place from one press to the next. When a search ends without a hit, or after
 * Replace All, the messages also name places that hold the text but can't be reached by searching.
 * Texts and check boxes outlive the dialog in one shared record, read by the constructor and
 * written on closing.
 */
#include "vyn/ui/dialogs/proofing/find_replace.h"

#include "core/app/dialog/control_names.h"
#include "core/app/dialog/message_box.h"
#include "core/app/speech/speech.h"
#include "core/app/widgets/combo_box.h"
#include "core/maths/math_tree.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/document_properties.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/document/document_queries.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/slides/slide.h"
#include "vyn/ui/views/spoken_text.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QLocale>
#include <QPushButton>

#include <algorithm>

namespace {

constexpr int MostTexts = 5;

/// From one opening to the next.
struct Remembered {
    QStringList found, replacements;
    bool matchCase = false, wholeWords = false, matchWidth = false;
};

// Made at the first call and kept until the program ends, so every dialog of this kind shares it.
Remembered &remembered()
{
    static Remembered values;
    return values;
}

QStringList textsOf(const KComboBox *box)
{
    QStringList texts;
    for (int i = 0; i < box->count(); ++i)
        texts.append(box->itemText(i));
    return texts;
}

void addToHistory(KComboBox *box)
{
    // The text is copied first, since removing the current item can change what the edit line
    // shows.
    const QString text = box->currentText();
    // Case counts here, so "Word" and "word" are two entries.
    const int known = box->findText(text, Qt::MatchExactly | Qt::MatchCaseSensitive);
    if (text.isEmpty() || known == 0)
        return;
    // Room is made before the insertion, so the list never outgrows its limit through this
    // function. With a,b,c,d,e in it, a new f drops e and gives f,a,b,c,d; c, already known, only
    // moves up and gives c,a,b,d,e.
    if (known > 0 || box->count() == MostTexts)
        box->removeItem(known > 0 ? known : MostTexts - 1);
    box->insertItem(0, text);
    // The edit line shows the text again, whatever the removal did to it.
    box->setCurrentIndex(0);
}

/// Only these scripts have letters of both widths.
bool hasWideLetters()
{
    // The language of the system decides, not that of the document.
    const QLocale::Language language = QLocale::system().language();
    return language == QLocale::Chinese || language == QLocale::Japanese || language == QLocale::Korean;
}

}

KxFindReplaceDlg::KxFindReplaceDlg(QWidget *parent)
    : KxModelessDialog(QStringLiteral("FindReplacePos"), parent)
    , m_find(new KComboBox(this))
    , m_replacement(new KComboBox(this))
    , m_replacementLabel(new QLabel(tr("Re&place with:"), this))
    , m_matchCase(new QCheckBox(tr("Match &case"), this))
    , m_wholeWords(new QCheckBox(tr("Find &whole words only"), this))
    , m_matchWidth(new QCheckBox(tr("Match half/full width for&ms"), this))
    , m_findNext(new QPushButton(tr("&Find Next"), this))
    , m_replace(new QPushButton(this))
    , m_replaceAll(new QPushButton(tr("Replace &All"), this))
{
    setWndClassName(this, "KxFindReplaceDlg");
    auto *label = new QLabel(tr("Fi&nd what:"), this);
    auto *close = new QPushButton(tr("Close"), this);
    label->setBuddy(m_find);
    m_replacementLabel->setBuddy(m_replacement);
    const Remembered &before = remembered();
    for (KComboBox *box : { m_find, m_replacement }) {
        box->setEditable(true);
        box->setMinimumWidth(250);
        // The box must not add entries by itself on Enter, because addToHistory looks after order,
        // doubles and length.
        box->setInsertPolicy(QComboBox::NoInsert);
        box->setCompleter(nullptr);
        box->installEventFilter(this);
        // The first text added to an empty box becomes the current one, so the dialog starts with
        // the text used last. The connection follows afterwards, so filling the box doesn't run
        // clean.
        box->addItems(box == m_find ? before.found : before.replacements);
        connect(box, &QComboBox::editTextChanged, this, [=] { clean(box); });
    }
    m_matchCase->setChecked(before.matchCase);
    m_wholeWords->setChecked(before.wholeWords);
    m_matchWidth->setChecked(before.matchWidth);
    // Hiding the box doesn't change its state: wanted() still reads it.
    m_matchWidth->setVisible(hasWideLetters());
    m_findNext->setDefault(true);

    auto *left = new QVBoxLayout, *right = new QVBoxLayout;
    for (QWidget *widget : { static_cast<QWidget *>(label), static_cast<QWidget *>(m_find),
             static_cast<QWidget *>(m_replacementLabel), static_cast<QWidget *>(m_replacement),
             static_cast<QWidget *>(m_matchCase), static_cast<QWidget *>(m_wholeWords), static_cast<QWidget *>(m_matchWidth) })
        left->addWidget(widget);
    for (QPushButton *button : { m_findNext, close, m_replace, m_replaceAll })
        right->addWidget(button);
    left->addStretch();
    right->addStretch();
    auto *row = new QHBoxLayout(this);
    row->addLayout(left, 1);
    row->addLayout(right);
    row->setSizeConstraint(QLayout::SetFixedSize);

    nameControls({ { "cmbFindText", m_find }, { "labelReplace", m_replacementLabel }, { "cmbReplaceText", m_replacement }, { "cbMatchCase", m_matchCase },
        { "cbWholeWords", m_wholeWords }, { "cbIgnoreWidth", m_matchWidth }, { "btnFindNext", m_findNext }, { "btnCancel", close },
        { "btnReplace", m_replace }, { "btnReplaceAll", m_replaceAll } });

    connect(m_find, &QComboBox::editTextChanged, this, &KxFindReplaceDlg::updateButtons);
    connect(m_findNext, &QPushButton::clicked, this, &KxFindReplaceDlg::findNext);
    connect(m_replace, &QPushButton::clicked, this, &KxFindReplaceDlg::replace);
    connect(m_replaceAll, &QPushButton::clicked, this, &KxFindReplaceDlg::replaceAll);
    connect(close, &QPushButton::clicked, this, &KxFindReplaceDlg::reject);
}

KxFindReplaceDlg::~KxFindReplaceDlg() = default;

int KxFindReplaceDlg::dialogType() const
{
    return FindReplaceDialog;
}

HRESULT KxFindReplaceDlg::dialogUpdate()
{
    // The user data chooses the form: ShowFind sets 0 and ShowReplace sets 1 before they come
    // here.
    setReplacing(userData());
    const QString selected = KVFindReplaceIterator::selectedText();
    // Without a selection the former text stays. Either way it ends up selected below, so that
    // typing replaces it.
    if (!selected.isEmpty()) {
        m_find->setEditText(selected);
        addToHistory(m_find);
    }
    m_find->setFocus();
    m_find->lineEdit()->selectAll();
    updateButtons();
    return S_OK;
}

void KxFindReplaceDlg::setReplacing(bool on)
{
    m_replacing = on;
    setWindowTitle(on ? tr("Replace") : tr("Find"));
    // The button is there in both forms. In the Find form it carries dots because it only brings
    // up the replacement field; replace() makes that switch.
    m_replace->setText(on ? tr("&Replace") : tr("&Replace..."));
    m_replacementLabel->setVisible(on);
    m_replacement->setVisible(on);
    m_replaceAll->setVisible(on);
    updateButtons();
}

HRESULT KxFindReplaceDlg::ShowFind()
{
    Set_UserData(0);
    return dialogUpdate();
}

HRESULT KxFindReplaceDlg::ShowReplace()
{
    Set_UserData(1);
    return dialogUpdate();
}

HRESULT KxFindReplaceDlg::QueryInterface(const GUID &id, void **out)
{
    // Only this one interface is answered here; everything else, a null out included, goes to the
    // base class.
    if (!out || id != iidOf<IVYNFindReplaceControl>())
        return KxModelessDialog::QueryInterface(id, out);
    *out = static_cast<IVYNFindReplaceControl *>(this);
    // The caller gets a reference of its own and has to release it.
    AddRef();
    return S_OK;
}

/// What is pasted may hold ends of lines, and letters that equations show in other forms.
void KxFindReplaceDlg::clean(KComboBox *box)
{
    QString text = box->currentText();
    // The loop also runs over the zero that closes the literal, so null characters are dropped as
    // well.
    for (const char16_t dropped : u"\r\v\x1A\x1B")
        text.remove(QChar(dropped));
    text = omath::convertToRomanPlain(text);
    // This ends the recursion. setEditText below signals a change and so calls clean again, which
    // then finds nothing left to do.
    if (text == box->currentText())
        return;
    // setEditText moves the cursor to the end, which would disturb whoever is typing in the middle
    // of the text.
    const int cursor = box->lineEdit()->cursorPosition();
    box->setEditText(text);
    box->lineEdit()->setCursorPosition(cursor);
}

void KxFindReplaceDlg::updateButtons()
{
    const bool canFind = !m_find->currentText().isEmpty(), canChange = canFind && selection::mayChange();
    m_findNext->setEnabled(canFind);
    m_replaceAll->setEnabled(canChange);
    // In the Find form the button only unfolds the dialog, so it needs a document that may be
    // changed but no text to find.
    m_replace->setEnabled(m_replacing ? canChange : selection::mayChange());
}

KFindTextMatcher KxFindReplaceDlg::wanted() const
{
    // Built from the controls at each call, so a box ticked between two presses counts at the next
    // one.
    KFindTextMatcher what;
    what.text = m_find->currentText();
    what.matchCase = m_matchCase->isChecked();
    what.wholeWords = m_wholeWords->isChecked();
    what.matchWidth = m_matchWidth->isChecked();
    return what;
}

void KxFindReplaceDlg::tell(const QString &text)
{
    m_find->setFocus(); // first: the dialog may go with its window while the message stands
    zMessageBox(this, text, {}, BoxInformation);
}

/// "slides 2, 5"; empty without any.
static QString slidesInWords(const std::vector<ISlideBase *> &pages)
{
    QStringList numbers;
    int first = 1;
    for (ISlideBase *page : pages) {
        int index = 0;
        page->getPresentation()->pageSetup()->getFirstSlideNumber(&first);
        // Pages that aren't slides are passed over. The index counts from 0, so with a first
        // number of 1 the indexes 1 and 4 give "slides 2, 5"; with a first number of 0 they would
        // be 1 and 4.
        if (dynamic_cast<ISlide *>(page) && SUCCEEDED(page->getIndex(&index)))
            numbers.append(QString::number(first + index));
    }
    const QString all = numbers.join(QStringLiteral(", "));
    return numbers.isEmpty() ? QString() : numbers.size() == 1 ? KxFindReplaceDlg::tr("slide %1").arg(all) : KxFindReplaceDlg::tr("slides %1").arg(all);
}

/// The slides that have it in alternative texts, tips of links, names of sections or the data of charts, where nothing can be selected.
static QString slidesWithUnseenText(const KFindTextMatcher &what)
{
    IPresentation *presentation = selection::presentation();
    return presentation ? slidesInWords(pagesWithUnseenText(presentation, what)) : QString();
}

/// A line for each place beside the slides where it stands: neither Find nor Replace All gets there.
static QString besideSlides(const KFindTextMatcher &what)
{
    KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    if (!presentation)
        return {};
    QString lines;
    // Every line begins with its own line break, so callers can append the result to a message as
    // it is. It stays empty when nothing is found.
    const auto add = [&lines](const QString &line) { lines += QLatin1Char('\n') + line; };
    // Uses the same matcher as the search, so case, whole words and width count here, too.
    const auto say = [&what](const QStringList &texts) { return std::any_of(texts.begin(), texts.end(), [&what](const QString &text) { return !what.matchesIn(text).empty(); }); };
    if (const QString slides = slidesInWords(slidesWithComment(presentation->coreDocument(), what)); !slides.isEmpty())
        add(KxFindReplaceDlg::tr("Comments say “%1”: %2.").arg(what.text, slides));
    if (const QString slides = slidesInWords(slidesWithShapeName(presentation->coreDocument(), what)); !slides.isEmpty())
        add(KxFindReplaceDlg::tr("Names of shapes say “%1”: %2.").arg(what.text, slides));
    if (say(customShowNames(presentation->coreDocument())))
        add(KxFindReplaceDlg::tr("Names of custom shows say “%1”.").arg(what.text));
    if (say(writtenProperties(presentation)))
        add(KxFindReplaceDlg::tr("The file's properties say “%1”.").arg(what.text));
    return lines;
}

/// For those who don't see it selected on its slide.
static void sayFound()
{
    // Without an active screen reader or similar aid the text stays null, and the function ends
    // before any work is done.
    drawing::TextFrameControl *text = QAccessible::isActive() ? selection::editedText() : nullptr;
    const zbase::tv_stdptr<ISlideBase> slide = selection::slide();
    int index = 0, start = 0, end = 0;
    if (!text || !slide || FAILED(slide->getIndex(&index)))
        return;
    const WrittenText found = spokenText(text);
    // Only the line in which the match begins is spoken, not the whole text of the shape.
    spokenLine(text, found.start(), &start, &end);
    speech::say(QCoreApplication::translate("SpokenView", "Slide %1").arg(index + 1) + QLatin1String(": ") + found.text.mid(start, end - start).trimmed());
}

void KxFindReplaceDlg::findNext()
{
    addToHistory(m_find);
    // No further hit ends the search with a message, which also lists the places that a selection
    // can't show.
    if (!m_search.next(wanted())) {
        const QString finished = tr("Qiv Presentation has finished searching the document."), slides = slidesWithUnseenText(wanted());
        const QString unseen = slides.isEmpty() ? QString() : QLatin1Char('\n') + tr("Alternative texts, screen tips, sections or the data of charts hold it, too: %1.").arg(slides);
        return tell(finished + unseen + besideSlides(wanted()));
    }
    // Reached only with a hit. The dialog makes way for it and then becomes the active window
    // again, so that Find Next can be pressed once more.
    stayAside();
    activateWindow();
    sayFound();
}

/// What is found is seen before it is replaced: the first press finds.
void KxFindReplaceDlg::replace()
{
    // The first press in the Find form only shows the replacement field and changes nothing in the
    // document.
    if (!m_replacing) {
        setReplacing(true);
        m_replacement->setFocus();
        return;
    }
    addToHistory(m_replacement);
    // Read before the calls below, as it is the state at the time of the press that counts.
    const bool wasSearched = m_search.hasFound();
    // Three cases follow. A match that people selected themselves is replaced, and the dialog
    // stays there. One that the search had found is replaced, and findNext goes on to the next. If
    // the selection doesn't match or can't be replaced, findNext only searches.
    if (m_search.takeSelected(wanted()) && SUCCEEDED(m_search.replace(m_replacement->currentText())) && !wasSearched)
        return m_search.SelectEnd(); // whoever selected a word meant this one
    findNext();
}

void KxFindReplaceDlg::replaceAll()
{
    addToHistory(m_find);
    addToHistory(m_replacement);
    const int count = KVFindReplaceIterator::replaceAll(wanted(), m_replacement->currentText());
    if (count < 0)
        return; // people stopped it
    // Here count is 0 or more, and each of none, one and several has its own sentence.
    const QString result = count > 1 ? tr("Qiv Presentation has finished searching the document and made %1 replacements.").arg(count)
        : count                      ? tr("Qiv Presentation has finished searching the document and made one replacement.")
                                     : tr("Qiv Presentation has finished searching the document. The search item was not found.");
    // When the replacement itself holds the sought text, as with "art" replaced by "party", a
    // second look would also report what was just written. So only the count is told.
    if (!wanted().matchesIn(m_replacement->currentText()).empty())
        return tell(result);
    const QString slides = slidesWithUnseenText(wanted());
    const QString left = slides.isEmpty() ? QString() : QLatin1Char('\n') + tr("Charts keep the times on their axes, as their figures do: %1.").arg(slides);
    // Both additions are empty when nothing is left over; then the message is the plain result.
    tell(result + left + besideSlides(wanted()));
}

// ---- Opening and closing ----

void KxFindReplaceDlg::remember()
{
    // The record is replaced as a whole, so the dialog closed last decides what the next one
    // starts with.
    remembered() = { textsOf(m_find), textsOf(m_replacement), m_matchCase->isChecked(), m_wholeWords->isChecked(), m_matchWidth->isChecked() };
}

bool KxFindReplaceDlg::event(QEvent *event)
{
    // People may come back from another document.
    if (event->type() == QEvent::WindowActivate)
        updateButtons();
    // The event is passed on in any case; refreshing the buttons is only an addition.
    return KxModelessDialog::event(event);
}

void KxFindReplaceDlg::closeEvent(QCloseEvent *event)
{
    // The controls are read before the base class deals with the closing.
    remember();
    KxModelessDialog::closeEvent(event);
}

bool KxFindReplaceDlg::eventFilter(QObject *watched, QEvent *event)
{
    // Other events get key 0, which is neither Enter key; the cast is made only for a key press.
    const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event)->key() : 0;
    if ((key != Qt::Key_Return && key != Qt::Key_Enter) || !m_findNext->isEnabled())
        return KxModelessDialog::eventFilter(watched, event);
    // Enter in either text field stands for Find Next, in the Replace form as well. Answering true
    // keeps the key from the combo box and from the dialog, which could otherwise press the
    // default button a second time.
    m_findNext->click();
    return true;
}
