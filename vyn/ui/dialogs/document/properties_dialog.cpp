/*
 * Shows facts about a presentation and lets people edit its descriptive properties. dialogUpdate
 * takes the presentation, lists the facts and fills the fields; it can run again, as the old facts
 * are removed first. Nothing is written before accept, which compares each field with the stored
 * text and writes those that differ. The document is reported as edited only if something was
 * written, removed or switched.
 */
#include "vyn/ui/dialogs/document/properties_dialog.h"

#include "core/app/style/style.h"
#include "core/base/strings.h"
#include "vyn/application/presentation/document_properties.h"

#include <QCheckBox>
#include <QDateTime>
#include <QDialogButtonBox>
#include <QDir>
#include <QFileInfo>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QLocale>
#include <QPlainTextEdit>

#include <algorithm>

namespace {

// The order here is the order on screen, and the index is shared with m_lines: the field at index
// 2 belongs to PropAuthor. The labels are only marked for translation here and translated in the
// constructor.
constexpr struct {
    uint32_t id;
    const char *label;
} kLines[] = {
    { PropTitle, QT_TRANSLATE_NOOP("KxDocumentPropertiesDlg", "&Title") },
    { PropSubject, QT_TRANSLATE_NOOP("KxDocumentPropertiesDlg", "&Subject") },
    { PropAuthor, QT_TRANSLATE_NOOP("KxDocumentPropertiesDlg", "&Author") },
    { PropManager, QT_TRANSLATE_NOOP("KxDocumentPropertiesDlg", "&Manager") },
    { PropCompany, QT_TRANSLATE_NOOP("KxDocumentPropertiesDlg", "C&ompany") },
    { PropCategory, QT_TRANSLATE_NOOP("KxDocumentPropertiesDlg", "Cate&gory") },
    { PropKeywords, QT_TRANSLATE_NOOP("KxDocumentPropertiesDlg", "&Keywords") },
};

// Values that hold no date give an empty text, and showFacts leaves out facts without text.
QString dateText(const KVariant &value)
{
    return value.vt == VT_DATE ? QLocale().toString(dateToTime(value.date), QLocale::ShortFormat) : QString();
}

}

KxDocumentPropertiesDlg::KxDocumentPropertiesDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_facts(new QFormLayout)
    , m_comments(new QPlainTextEdit(this))
    , m_preview(new QCheckBox(tr("Save a &picture of the first slide for file managers"), this))
    , m_removesFurther(new QCheckBox(tr("&Remove the further properties"), this))
{
    setWindowTitle(tr("Properties"));
    setWndClassName(this, "KxDocumentPropertiesDlg");
    auto *form = new QFormLayout;
    for (const auto &line : kLines) {
        m_lines.append(new QLineEdit(this));
        form->addRow(tr(line.label), m_lines.last());
    }
    // Otherwise Tab would be typed into the comments and the keyboard couldn't leave them.
    m_comments->setTabChangesFocus(true);
    m_comments->setFixedHeight(m_comments->fontMetrics().lineSpacing() * 4);
    form->addRow(tr("&Comments"), m_comments);
    m_lines.first()->setFocus();
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    auto *column = new QVBoxLayout(this);
    column->addLayout(m_facts);
    column->addSpacing(qRound(KQIVStyle::dpiScaled(8)));
    column->addLayout(form);
    column->addWidget(m_preview);
    column->addWidget(m_removesFurther);
    column->addWidget(buttons);
    connect(buttons, &QDialogButtonBox::accepted, this, &KxDocumentPropertiesDlg::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

HRESULT KxDocumentPropertiesDlg::dialogUpdate()
{
    m_presentation = dynamic_cast<KVPresentation *>(objParam());
    // Everything below reads through m_presentation, so it must be set before showFacts and text
    // are called.
    if (!m_presentation)
        return E_FAIL;
    showFacts();
    for (int i = 0; i < m_lines.size(); ++i)
        m_lines[i]->setText(text(kLines[i].id));
    m_comments->setPlainText(text(PropComments));
    m_preview->setChecked(properties()->SavesPreview());
    const int width = qRound(KQIVStyle::dpiScaled(460));
    resize(width, std::max(sizeHint().height(), heightForWidth(width))); // facts take more lines in it
    return S_OK;
}

void KxDocumentPropertiesDlg::showFacts()
{
    const QFileInfo file(m_presentation->fullPath());
    // The size needs a file that is still on the disk. The folder is shown even if the file has
    // since been moved away.
    const bool isFile = m_presentation->hasFile() && file.exists();
    const QString by = text(PropLastAuthor), saved = dateText(documentProperty(properties(), PropSaved));
    QStringList further;
    const QMap<QString, QString> all = furtherProperties(m_presentation->properties(CustomProperties));
    for (auto each = all.begin(); each != all.end(); ++each)
        further.append(each.key() + QLatin1String(": ") + each.value());
    // Without further properties there is nothing to remove, so the choice isn't offered.
    m_removesFurther->setVisible(!further.isEmpty());
    constexpr int MostLetters = 300; // files may name a whole book as their author, and the buttons would lie below the screen
    const struct {
        QString label, text;
    } facts[] = {
        { tr("Name"), file.fileName() },
        { tr("Folder"), m_presentation->hasFile() ? QDir::toNativeSeparators(file.absolutePath()) : tr("Not saved yet") },
        { tr("Size"), isFile ? QLocale().formattedDataSize(file.size(), 0, QLocale::DataSizeTraditionalFormat) : QString() },
        { tr("Created"), dateText(documentProperty(properties(), PropCreated)) },
        { tr("Last saved"), by.isEmpty() || saved.isEmpty() ? saved : tr("%1 by %2").arg(saved, by) },
        { tr("Further"), further.join(QLatin1String("; ")) },
    };
    // dialogUpdate may have filled the form before. removeRow deletes the labels of the row too,
    // so no old ones stay behind.
    while (m_facts->rowCount())
        m_facts->removeRow(0);
    for (const auto &fact : facts) {
        if (fact.text.isEmpty())
            continue;
        // A text of 301 letters is cut to 300 and gets an ellipsis; one of 300 stays whole.
        auto *label = new QLabel(fact.text.size() > MostLetters ? fact.text.left(MostLetters) + QChar(0x2026) : fact.text, this);
        // The texts come from the document. As plain text, a title such as "<b>Plan</b>" shows its
        // letters and isn't taken for markup.
        label->setTextFormat(Qt::PlainText);
        label->setTextInteractionFlags(Qt::TextSelectableByMouse);
        label->setWordWrap(true);
        m_facts->addRow(fact.label, label);
    }
}

void KxDocumentPropertiesDlg::accept()
{
    // This must be compared before the next line stores the new value, or the two would be equal
    // and the change would go unnoticed.
    bool isChanged = m_preview->isChecked() != bool(properties()->SavesPreview());
    properties()->SetSavesPreview(m_preview->isChecked());
    const auto write = [&](uint32_t id, const QString &value) {
        // An untouched field isn't written back, so pressing OK without a change doesn't mark the
        // document as edited.
        if (value == text(id))
            return;
        setDocumentProperty(properties(), id, KVariant(value));
        isChanged = true;
    };
    for (int i = 0; i < m_lines.size(); ++i)
        write(kLines[i].id, m_lines[i]->text());
    write(PropComments, m_comments->toPlainText());
    if (m_removesFurther->isChecked()) {
        IKDocumentProperties *custom = m_presentation->properties(CustomProperties);
        // keys() makes a list of its own, so removing doesn't disturb the loop. The place of each
        // property is looked up just before its removal, as earlier removals may have moved it.
        for (const QString &name : furtherProperties(custom).keys())
            custom->Remove(custom->Find(wstr(name)));
        isChanged = true;
    }
    if (isChanged)
        m_presentation->documentEdited(false);
    KxShellDialog::accept();
}
