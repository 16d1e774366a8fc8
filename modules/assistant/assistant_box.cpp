/*
 * A dialog sends a question to the assistant service and puts the answer into the presentation. A
 * table row for the kind of box gives the captions, the task's name for the service and the
 * function that applies the result. Control goes from ask() through the signals of the download to
 * take(), which keeps and shows the answer, and from there, once the user agrees, to use(), which
 * applies it in one transaction. A filled m_image marks an answer that is a picture; m_isWaiting
 * holds back a second question meanwhile.
 */
#include "modules/assistant/assistant_box.h"

#include "core/api/enums.h"
#include "core/app/application/application.h"
#include "core/app/window/main_window.h"
#include "core/base/strings.h"
#include "core/drawing/shape.h"
#include "core/paint/image_header.h"
#include "core/runtime/downloads.h"
#include "core/runtime/services.h"
#include "core/store/trans_guard.h"
#include "core/runtime/texts.h"
#include "vyn/api/interfaces/formats.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/api/interfaces/windows.h"
#include "vyn/application/services/account.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/automation/text/text_editing.h"
#include "vyn/commands/dispatch/active_window.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/slides/slides.h"
#include "vyn/io/import/outline_slides.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/ui/online/assistant/assistant.h"

#include <QJsonDocument>
#include <QJsonObject>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTemporaryFile>
#include <QVBoxLayout>

using zbase::tv_bstr;
using zbase::tv_stdptr;

// Null without a document window, a view or a slide in it; the callers test for that.
static tv_stdptr<vynoldapi::_Slide> shownSlide()
{
    tv_stdptr<vynoldapi::View> view;
    tv_stdptr<vynoldapi::_Slide> slide;
    KVDocumentWindow *window = getActiveDocumentWindow();
    if (window && SUCCEEDED(window->get_View(view.put())))
        view->get_Slide(slide.put());
    return slide;
}

// One line for each shape that has text, in the order of the shape tree. Without a slide the
// result is empty.
static QString textOfSlide()
{
    const tv_stdptr<ISlideBase> slide = selection::page();
    QStringList texts;
    for (int i = 0; slide && i < slide->getShapeTree()->childCount(); ++i) {
        const QString text = shapeText(slide->getShapeTree()->childAt(i)).trimmed();
        if (!text.isEmpty())
            texts.append(text);
    }
    return texts.join(QLatin1Char('\n'));
}

static HRESULT useAsNotes(const QString &text, const QString &)
{
    // Holds the slide while the plain pointers below are in use.
    const tv_stdptr<ISlideBase> page = selection::slide();
    auto *slide = dynamic_cast<ISlide *>(page.get());
    INotesPage *notesPage = slide ? slide->getNotesPage() : nullptr;
    if (!notesPage)
        return E_FAIL;
    tv_stdptr<IKShape> notes;
    // Notes without a text shape are completed first. If the page has other shapes, only the body
    // is added to them; an empty page gets all placeholders of its master. Then the shape is asked
    // for again.
    if (FAILED(notesPage->getNotesTextShape(notes.put()))) {
        if (notesPage->getShapeTree()->childCount())
            notesPage->ensureNotesBody();
        else
            notesPage->createPlaceholdersFromMaster();
        notesPage->getNotesTextShape(notes.put());
    }
    return setShapeText(drawing::shapeOf(notes.get()), text);
}

static HRESULT useAsSlide(const QString &text, const QString &)
{
    QTemporaryFile outline(QDir::tempPath() + QLatin1String("/XXXXXX.txt"));
    // Flushed because the outline is read again by its name: text still in the buffer would be
    // missing.
    if (!outline.open() || outline.write(text.toUtf8()) < 0 || !outline.flush())
        return E_FAIL;
    // The function borrows the file, which is deleted as soon as useAsSlide() returns.
    return insertBehindSelection("New Slide", [&outline](IPresentation *presentation, int position) { return insertOutline(readOutlineFile(outline.fileName()), presentation, position); });
}

static HRESULT useAsText(const QString &text, const QString &)
{
    // A single selected shape has its text replaced; only without one does a new text box come
    // onto the slide.
    if (drawing::AbstractShape *selected = selection::singleShape())
        return setShapeText(selected, text);
    const tv_stdptr<vynoldapi::_Slide> slide = shownSlide();
    tv_stdptr<vynoldapi::Shapes> shapes;
    tv_stdptr<vynoldapi::Shape> box;
    if (!slide || FAILED(slide->get_Shapes(shapes.put())) || FAILED(shapes->AddTextbox(oldapi::zavTextOrientationHorizontal, 60, 60, 400, 60, box.put())))
        return E_FAIL;
    return setShapeText(getCoreShapeOfApiShape(box.get()), text);
}

static HRESULT useAsPicture(const QString &question, const QString &file)
{
    const tv_stdptr<vynoldapi::_Slide> slide = shownSlide();
    tv_stdptr<vynoldapi::Shapes> shapes;
    tv_stdptr<vynoldapi::Shape> picture;
    if (!slide || FAILED(slide->get_Shapes(shapes.put())))
        return E_FAIL;
    // Not linked but saved with the document: the file is a temporary one that vanishes when use()
    // ends.
    const HRESULT hr = shapes->AddPicture(tv_bstr(file).get(), oldapi::zavFalse, oldapi::zavTrue, -1, -1, -1, -1, picture.put());
    // The question describes the picture, so it serves as the text for those who can't see it.
    return SUCCEEDED(hr) ? picture->put_AlternativeText(tv_bstr(question).get()) : hr;
}

static HRESULT useAsBackground(const QString &, const QString &file)
{
    const tv_stdptr<vynoldapi::_Slide> slide = shownSlide();
    tv_stdptr<vynoldapi::ShapeRange> background;
    tv_stdptr<vynoldapi::FillFormat> fill;
    // The slide must stop following its master first, or a fill of its own wouldn't show. Each
    // step runs only if those before it succeeded.
    if (!slide || FAILED(slide->put_FollowMasterBackground(oldapi::zavFalse)) || FAILED(slide->get_Background(background.put())) || FAILED(background->get_Fill(fill.put())))
        return E_FAIL;
    return fill->UserPicture(tv_bstr(file).get());
}

// What differs between the boxes. The captions are stored untranslated, since the table exists
// before a language is chosen, and go through tr() when a dialog is made. The name is sent to the
// service as it stands.
struct AssistantTask {
    int box; ///< AigcBox
    const char *name, *title, *question, *use;
    bool slideText; ///< begins with what stands on the slide
    HRESULT (*apply)(const QString &text, const QString &file); ///< with a file the text is the question
};

static const AssistantTask Tasks[] = {
    { TextBox, "text", QT_TRANSLATE_NOOP("AssistantBox", "Write a Text"), QT_TRANSLATE_NOOP("AssistantBox", "What should the text say?"), QT_TRANSLATE_NOOP("AssistantBox", "&Insert"), false, useAsText },
    { PageBox, "slide", QT_TRANSLATE_NOOP("AssistantBox", "Write a Slide"), QT_TRANSLATE_NOOP("AssistantBox", "What is the slide about?"), QT_TRANSLATE_NOOP("AssistantBox", "&Add Slide"), false, useAsSlide },
    { NotesBox, "notes", QT_TRANSLATE_NOOP("AssistantBox", "Write Notes"), QT_TRANSLATE_NOOP("AssistantBox", "The notes are made of this text:"), QT_TRANSLATE_NOOP("AssistantBox", "&Put into Notes"), true, useAsNotes },
    { PictureBox, "picture", QT_TRANSLATE_NOOP("AssistantBox", "Draw a Picture"), QT_TRANSLATE_NOOP("AssistantBox", "What should the picture show?"), QT_TRANSLATE_NOOP("AssistantBox", "&Insert"), false, useAsPicture },
    { BackgroundBox, "background", QT_TRANSLATE_NOOP("AssistantBox", "Draw a Background"), QT_TRANSLATE_NOOP("AssistantBox", "What should the background show?"), QT_TRANSLATE_NOOP("AssistantBox", "&Put behind Slide"), false, useAsBackground },
};

static const AssistantTask &taskOf(const QVariantMap &request)
{
    const int box = request.value(QStringLiteral("AigcWidgetBoxType")).toInt();
    for (const AssistantTask &task : Tasks) {
        if (task.box == box)
            return task;
    }
    // A missing or unknown type falls back to the first row, which writes a text.
    return Tasks[0];
}

// m_task refers to a row of the static table and so outlives the dialog. It must be declared
// before m_use, whose caption is read from it during initialisation.
AssistantBox::AssistantBox(const QVariantMap &request, QWidget *parent)
    : QDialog(parent)
    , m_task(taskOf(request))
    , m_question(new QPlainTextEdit)
    , m_answer(new QPlainTextEdit)
    , m_picture(new QLabel)
    , m_state(new QLabel)
    , m_ask(new QPushButton(tr("&Send")))
    , m_use(new QPushButton(tr(m_task.use)))
{
    // Nobody keeps a pointer to the dialog; closing it is what frees it, so it has to be made with
    // new.
    setAttribute(Qt::WA_DeleteOnClose);
    setWindowTitle(tr(m_task.title));
    auto *layout = new QVBoxLayout(this);
    auto *buttons = new QHBoxLayout;
    // Names the host before anything is sent, so that people know where their text will go.
    m_state->setText(tr("Sent to %1 when you press Send.").arg(QUrl(KDomainMgr::getInstance()->getDomainUrl(QStringLiteral("assistant"))).host()));
    layout->addWidget(new QLabel(tr(m_task.question)));
    layout->addWidget(m_question);
    layout->addWidget(m_state);
    layout->addWidget(m_answer);
    layout->addWidget(m_picture);
    layout->addLayout(buttons);
    buttons->addStretch();
    buttons->addWidget(m_ask);
    buttons->addWidget(m_use);
    m_answer->hide();
    m_picture->hide();
    // Stays off until take() has an answer that fits the task.
    m_use->setEnabled(false);
    if (m_task.slideText)
        m_question->setPlainText(textOfSlide());
    connect(m_question, &QPlainTextEdit::textChanged, this, &AssistantBox::followQuestion);
    // Called once by hand, as text that was filled in above came before the connection and an
    // empty question sends no signal.
    followQuestion();
    connect(m_ask, &QPushButton::clicked, this, &AssistantBox::ask);
    connect(m_use, &QPushButton::clicked, this, &AssistantBox::use);
}

void AssistantBox::followQuestion()
{
    // The one place that decides about the Send button. Whoever changes m_isWaiting has to call it
    // afterwards.
    m_ask->setEnabled(!m_isWaiting && !m_question->toPlainText().trimmed().isEmpty());
}

void AssistantBox::ask()
{
    const QString address = KDomainMgr::getInstance()->getDomainUrl(QStringLiteral("assistant"));
    const QJsonObject question { { "task", m_task.name }, { "text", m_question->toPlainText() } };
    ZDownloadParams params { NetworkPermit::forService(QStringLiteral("assistant")), QUrl(address), "POST", QJsonDocument(question).toJson(QJsonDocument::Compact), { { "Content-Type", "application/json" } } };
    const auto *account = zacctoutsdk::KAccountSdkProxy::instance();
    const QByteArray cookies = account ? account->cookiesFor(params.url) : QByteArray();
    // Without cookies the header is left out altogether, and the question goes out without an
    // account.
    if (!cookies.isEmpty())
        params.headers["Cookie"] = cookies;
    auto *request = new ZDownloadTask(params, windowTitle(), this);
    // The dialog is the context of both connections, so an answer that comes after it was closed
    // calls nothing.
    connect(request, &ZDownloadTask::onSuccess, this, [this](TASKID, const QString &, const QByteArray &answer) { take(answer); });
    connect(request, &ZDownloadTask::onError, this, [this](TASKID, const ZDownloadErrorInfo &error) {
        m_state->setText(error.message);
        // Lets the same question be sent again, since its text is still there.
        m_isWaiting = false;
        followQuestion();
    });
    // Set before run(), so that a download which ends at once has the last word about state and
    // button.
    m_isWaiting = true;
    followQuestion();
    m_state->setText(tr("Waiting for the answer…"));
    request->run();
}

void AssistantBox::take(const QByteArray &answer)
{
    // Only for the view in the dialog. What goes onto the slide is the data as it was sent, kept
    // in m_image.
    const QImage image = zpt::readSentPicture(answer, { 400, 300 });
    const bool wantsImage = m_task.box == PictureBox || m_task.box == BackgroundBox;
    // A picture task needs data that can be read as an image, the others any text that isn't
    // blank. Anything else is reported and leaves the use button off.
    const bool fits = wantsImage ? !image.isNull() : !answer.trimmed().isEmpty();
    // Must be empty for texts, as use() tells the two kinds apart by it. This also drops the
    // picture of an earlier answer.
    m_image = wantsImage ? answer : QByteArray();
    m_picture->setPixmap(QPixmap::fromImage(image));
    m_picture->setVisible(wantsImage && fits);
    m_answer->setPlainText(wantsImage ? QString() : QString::fromUtf8(answer));
    m_answer->setVisible(!wantsImage && fits);
    m_state->setText(fits ? tr("The answer:") : tr("The service answered with something else."));
    m_use->setEnabled(fits);
    m_isWaiting = false;
    followQuestion();
}

void AssistantBox::use()
{
    // Declared out here so that it lasts until the answer was applied; it is deleted on return.
    // For texts it is never opened and its name stays empty.
    QTemporaryFile file;
    // A short write counts as a failure too, and the flush makes the data visible to whoever opens
    // the file by name.
    if (!m_image.isEmpty() && (!file.open() || file.write(m_image) != m_image.size() || !file.flush())) {
        m_state->setText(tr("The picture can't be stored: %1").arg(file.errorString()));
        return;
    }
    HRESULT hr;
    {
        // The braces end the transaction before the dialog closes or reports. It carries the title
        // of the window, and done tells the guard whether the change succeeded.
        KTransToolGuard step(selection::transactionTool(), windowTitle());
        // A text is taken from the field and not from the raw answer, so what the user changed in
        // it counts. With a picture, the question goes along instead.
        hr = m_task.apply((m_image.isEmpty() ? m_answer : m_question)->toPlainText(), file.fileName());
        step.done = SUCCEEDED(hr);
    }
    // After a failure the dialog stays open with its answer, which can be applied again, for
    // instance to another slide.
    if (SUCCEEDED(hr))
        close();
    else
        m_state->setText(tr("The slide can't be changed."));
}

void KxVynAigcBoxManagerHelper::showVynAigcBox(const QVariantMap &request)
{
    (new AssistantBox(request, KxApplication::currentMainWindow()))->show();
}

// Runs when the module is loaded and makes the helper known by its name. The application object
// must exist by then, as it is passed to the helper as its parent.
static const bool s_registered = [] {
    KPluginManager::getInstance()->registerPluginInstanceObject(QStringLiteral("KxVynAigcBoxManagerHelper"), new KxVynAigcBoxManagerHelper(qApp));
    return true;
}();
