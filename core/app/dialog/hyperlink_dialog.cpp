/*
 * Asks for a link to a file or web page, a place in the document or a mail address, and passes the
 * result to the program's page, which writes it. The constructor builds the controls; dialogUpdate
 * then shares some of them and some members through the wrapper's context, creates the page and
 * lets it load the present link. From there showPage and updateText keep the stack, the display
 * text and the OK button in step, until accept composes the address for the active page. The
 * static functions turn typed text into addresses and take mail links apart.
 */
#include "core/app/dialog/hyperlink_dialog.h"

#include "core/app/application/application.h"
#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/app/style/style.h"
#include "core/base/server_files.h"

#include <QDialogButtonBox>
#include <QFileDialog>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRegularExpression>
#include <QStackedWidget>
#include <QUrl>

#include <tuple>

namespace {

/// Pointers travel through the context as numbers that hold one.
template <class T>
QVariant pointer(T *object)
{
    // The number carries no type, so whoever reads it must cast back to the very type given here.
    // That is why callers name QWidget for their controls: the conversion to the base class
    // happens before the address becomes a number.
    return QVariant::fromValue(reinterpret_cast<quintptr>(object));
}

// Turns the index of a button, which is also its index in the stack, into the page's number. The
// two differ: the place has index 1 but number 2.
constexpr int Pages[] = { LinkToFile, LinkToPlace, LinkToMail };

}

KxHyperlinkDlg::KxHyperlinkDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_stack(new QStackedWidget(this))
    , m_text(new QLineEdit(this))
    , m_address(new QLineEdit(this))
    , m_mail(new QLineEdit(this))
    , m_subject(new QLineEdit(this))
    , m_tip(new QLineEdit(this))
{
    setWindowTitle(tr("Hyperlink"));
    setWndClassName(this, "KxHyperlinkDlg");
    auto *top = new QFormLayout;
    top->addRow(tr("&Text to display"), m_text);
    top->addRow(tr("Screen ti&p"), m_tip);

    auto *side = new QVBoxLayout;
    const char *names[] = { QT_TR_NOOP("E&xisting File or\nWeb Page"), QT_TR_NOOP("Pl&ace in This\nDocument"), QT_TR_NOOP("E-&mail Address") };
    const char *icons[] = { "InsertHyperlink", "NewSlideLayout", "SendMail" };
    for (int i = 0; i < 3; ++i) {
        auto *button = new QPushButton(KApplication::loadIcon(QLatin1String(icons[i])), tr(names[i]), this);
        button->setCheckable(true);
        button->setAutoExclusive(true);
        // In a dialog a push button with the focus would otherwise take Return for itself, away
        // from OK.
        button->setAutoDefault(false);
        button->setIconSize(KQIVStyle::dpiScaledSize({ 24, 24 }));
        button->setMinimumSize(button->sizeHint().expandedTo({ px(150), px(48) }));
        side->addWidget(button);
        m_tabs.append(button);
        connect(button, &QPushButton::clicked, this, [this, i] { showPage(Pages[i]); });
    }
    side->addStretch();

    auto *file = new QWidget;
    auto *fileForm = new QFormLayout(file);
    auto *browse = new QPushButton(tr("&Browse..."), file);
    browse->setAutoDefault(false);
    auto *addressRow = new QHBoxLayout;
    addressRow->addWidget(m_address, 1);
    addressRow->addWidget(browse);
    auto *addressLabel = new QLabel(tr("Addr&ess"), file);
    addressLabel->setBuddy(m_address);
    fileForm->addRow(addressLabel, addressRow);
    m_address->setPlaceholderText(QStringLiteral("https://"));
    auto *mail = new QWidget;
    auto *mailForm = new QFormLayout(mail);
    mailForm->addRow(tr("E-mail &address"), m_mail);
    mailForm->addRow(tr("S&ubject"), m_subject);
    m_stack->addWidget(file);
    // Holds index 1, so that the mail page has index 2 from the start, until dialogUpdate puts the
    // real page here.
    m_stack->addWidget(new QWidget); // the program's page goes here
    m_stack->addWidget(mail);

    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    m_ok = buttons->button(QDialogButtonBox::Ok);
    m_remove = buttons->addButton(tr("&Remove Link"), QDialogButtonBox::DestructiveRole);
    m_remove->hide();
    m_colors = buttons->addButton(tr("Hyperlink &Color..."), QDialogButtonBox::ResetRole);
    m_colors->setAutoDefault(false);
    auto *middle = new QHBoxLayout;
    middle->addLayout(side);
    middle->addWidget(m_stack, 1);
    auto *column = new QVBoxLayout(this);
    column->addLayout(top);
    column->addLayout(middle, 1);
    column->addWidget(buttons);
    resize(px(640), px(400));

    connect(buttons, &QDialogButtonBox::accepted, this, &KxHyperlinkDlg::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(m_remove, &QPushButton::clicked, this, [this] {
        if (m_places)
            m_places->removeLink();
        // Closes without this class's accept(), which would write a link again after the removal.
        done(DialogConfirmed);
    });
    // The page is asked first, so its choice opens at each click. A yes is kept: if colors were
    // confirmed once and a second round is cancelled, they are still applied.
    connect(m_colors, &QPushButton::clicked, this, [this] { m_appliesColors = (m_places && m_places->chooseColors()) || m_appliesColors; });
    connect(browse, &QPushButton::clicked, this, [this] {
        const QString path = askForFile(this, tr("Link to File"), { QFileDialog::tr("All files") + QStringLiteral(" (*)") });
        if (!path.isEmpty())
            m_address->setText(path);
    });
    // While the text says nothing of its own it follows the address.
    for (QLineEdit *edit : { m_address, m_mail })
        connect(edit, &QLineEdit::textChanged, this, &KxHyperlinkDlg::updateText);
    // textEdited comes only from the user, so the texts that updateText sets don't end the
    // following. Typing ends it, and emptying the field starts it again.
    connect(m_text, &QLineEdit::textEdited, this, [this](const QString &text) { m_mayReplaceText = text.isEmpty(); });
    showPage(LinkToFile);
}

// Switches the stack, the buttons and m_page together; accept relies on m_page to know which
// fields count. Checking a button from code emits no clicked signal, so this doesn't call itself.
void KxHyperlinkDlg::showPage(int page)
{
    m_page = page;
    const int index = page == LinkToFile ? 0 : page == LinkToPlace ? 1 : 2;
    m_stack->setCurrentIndex(index);
    m_tabs[index]->setChecked(true);
    if (page != LinkToPlace)
        (page == LinkToMail ? m_mail : m_address)->setFocus();
    updateText();
}

// OK needs something other than spaces on the active page; for a place that is the text last sent
// by placeChanged. What is typed on the other pages stays but doesn't count.
void KxHyperlinkDlg::updateText()
{
    const QString address = m_page == LinkToPlace ? m_place : m_page == LinkToMail ? m_mail->text() : m_address->text();
    m_ok->setEnabled(!address.trimmed().isEmpty());
    // setText also clears the field's modified mark, so in accept isModified() tells typed text
    // from text that followed the address.
    if (m_mayReplaceText && m_text->isEnabled())
        m_text->setText(address);
}

HRESULT KxHyperlinkDlg::dialogUpdate()
{
    auto *wrapper = qobject_cast<KxWrapper *>(apiWrapper());
    // The page is made once: further calls change nothing, and without a suitable wrapper the
    // dialog works with no page.
    if (!wrapper || m_places)
        return S_OK;
    // What the page reads and writes while both live.
    wrapper->setContext(QStringLiteral("TipKey"), pointer<QWidget>(m_tip));
    wrapper->setContext(QStringLiteral("documentKey"), pointer<QWidget>(m_tabs[1]));
    wrapper->setContext(QStringLiteral("activePage"), pointer(&m_page));
    wrapper->setContext(QStringLiteral("btnOK"), pointer<QWidget>(m_ok));
    wrapper->setContext(QStringLiteral("selectNodeText"), pointer(&m_target));
    wrapper->setContext(QStringLiteral("textToDisplay"), pointer<QWidget>(m_text));
    // The context is filled before this, so the page can find its entries as soon as it exists. If
    // there is none, m_places stays null and a later call tries again.
    m_places = wrapper->createPage(this);
    if (!m_places)
        return E_FAIL;
    QWidget *place = m_stack->widget(1);
    // Inserting moves the placeholder to index 2 and the mail page to 3; deleting the placeholder
    // brings mail back to 2, where showPage expects it.
    m_stack->insertWidget(1, m_places);
    delete place;
    // Connected before the tree is filled and the link loaded, so a place chosen on the way
    // reaches m_place.
    connect(m_places, &KHyperlinkWidget::placeChanged, this, [this](const QString &text) {
        m_place = text;
        updateText();
    });
    // A click on a disabled button does nothing, so a double click without a valid place doesn't
    // close the dialog.
    connect(m_places, &KHyperlinkWidget::placeChosen, m_ok, &QPushButton::click);
    m_places->initPage(wrapper);
    m_places->setObjParam(objParam());
    m_places->fillTree();
    // Stands unless loadLink writes another page through the reference.
    int page = LinkToFile;
    m_places->loadLink(page, m_presentation, m_mayReplaceText, m_isLink, m_address, m_mail, m_text, m_subject, &m_screenTip);
    m_tip->setText(m_screenTip);
    m_remove->setVisible(m_isLink);
    m_colors->setVisible(m_places->hasColors());
    setWindowTitle(m_isLink ? tr("Edit Hyperlink") : tr("Insert Hyperlink"));
    wrapper->setContext(QStringLiteral("isTreeChanged"), true);
    // Last, as it judges OK by the fields that loadLink has just filled.
    showPage(page);
    return S_OK;
}

/// Such as "cc=ann@example.org", as they stand in the address.
static QStringList fieldsOf(const QString &mail) { return mail.section(QLatin1Char('?'), 1).split(QLatin1Char('&'), Qt::SkipEmptyParts); }

// The equals sign belongs to the test, so a field such as "subjects=x" is not taken for it.
static bool isSubject(const QString &field) { return field.startsWith(QLatin1String("subject="), Qt::CaseInsensitive); }

QString KxHyperlinkDlg::composeMail(const QString &address, const QString &subject)
{
    // The prefix has 7 characters and is dropped first, so typing it doesn't double it.
    const QString to = address.startsWith(QLatin1String("mailto:")) ? address.mid(7) : address;
    // Encoding keeps separators in the subject apart from real ones: "Plans & costs?" becomes
    // "?subject=Plans%20%26%20costs%3F".
    return QLatin1String("mailto:") + to.trimmed() + (subject.isEmpty() ? QString() : QLatin1String("?subject=") + QString::fromLatin1(QUrl::toPercentEncoding(subject)));
}

bool KxHyperlinkDlg::parseMail(const QString &link, QString *address, QString *subject)
{
    // Returns before either output is touched, so the caller's strings survive a link of another
    // kind.
    if (!link.startsWith(QLatin1String("mailto:"), Qt::CaseInsensitive))
        return false;
    *address = link.section(QLatin1Char('?'), 0, 0).mid(7);
    subject->clear();
    // Fields are split first and decoded afterwards, so an encoded "&" in the subject doesn't cut
    // it. If there are several subjects the last one wins.
    for (const QString &field : fieldsOf(link)) {
        if (isSubject(field))
            *subject = QUrl::fromPercentEncoding(field.section(QLatin1Char('='), 1).toUtf8());
    }
    return true;
}

QString KxHyperlinkDlg::withOtherFields(QString mail, const QString &former)
{
    for (const QString &field : fieldsOf(former)) {
        if (!isSubject(field))
            mail += QLatin1Char(mail.contains(QLatin1Char('?')) ? '&' : '?') + field;
    }
    return mail;
}

QString KxHyperlinkDlg::completeAddress(const QString &typed)
{
    const QString address = typed.trimmed();
    // A scheme needs at least two characters before the colon, so the drive in "C:\\plan" is not
    // one.
    static const QRegularExpression scheme(QStringLiteral("^[a-zA-Z][a-zA-Z0-9+.-]+:")), host(QStringLiteral("^(www\\.|[\\w-]+(\\.[\\w-]+)*\\.[a-z]{2,}(/|$))"));
    if (address.isEmpty() || scheme.match(address).hasMatch() || address.startsWith(QLatin1Char('/')) || QFileInfo::exists(address))
        return address;
    // Files that lie beside the presentation have an ending, too; only well-known hosts are taken for web pages.
    static const QRegularExpression web(QStringLiteral("^www\\.|\\.(com|org|net|edu|gov|io|info|eu|de|uk|fr|cn|jp|ch|at|es|it|nl|pl|se)(/|$)"));
    return host.match(address).hasMatch() && web.match(address).hasMatch() ? QLatin1String("https://") + address : address;
}

std::pair<QString, QString> KxHyperlinkDlg::addressAndPlace(const QString &typed)
{
    const QString address = completeAddress(typed);
    // The file system is asked only when wouldCallHost says no.
    const bool isFile = !wouldCallHost(address, {}) && QFileInfo::exists(address);
    const int hash = isFile ? -1 : address.indexOf(QLatin1Char('#'));
    return { address.left(hash), hash < 0 ? QString() : address.mid(hash + 1) };
}

void KxHyperlinkDlg::accept()
{
    QString address, sub;
    if (m_page == LinkToFile) {
        std::tie(address, sub) = addressAndPlace(m_address->text());
    } else if (m_page == LinkToMail) {
        address = composeMail(m_mail->text(), m_subject->text());
    } else {
        // The page writes m_target through the pointer in the context; m_place is only what stands
        // for it in the text field.
        sub = m_target;
    }
    if (m_places)
        m_places->applyLink(0, address, sub, m_tip->text(), m_text->text(), {}, 0, m_text, m_address, m_mail, nullptr, m_text->isEnabled() && m_text->isModified(), m_appliesColors);
    KxShellDialog::accept();
}
