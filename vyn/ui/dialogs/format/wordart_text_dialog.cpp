/*
 * Lets people edit the text of a WordArt shape together with its font, size, bold and italic.
 * dialogUpdate copies these from the text into the controls and keeps what they then show in
 * m_shown; accept reads the controls again and applies just the fields that differ from m_shown.
 * Both ask texts() which text to work on. dialogUpdate has to come first, or accept compares with
 * empty fields and rewrites text that nobody touched.
 */
#include "vyn/ui/dialogs/format/wordart_text_dialog.h"

#include "core/app/application/application.h"
#include "core/app/dialog/text_dialogs.h"
#include "core/app/style/style.h"
#include "core/app/widgets/widgets.h"
#include "core/layer/format_guard.h"
#include "core/text/font_info.h"
#include "vyn/commands/design/format_dialogs.h"

#include <QDialogButtonBox>
#include <QPlainTextEdit>
#include <QToolButton>
#include <QVBoxLayout>

KxEditWordArtTextDlg::KxEditWordArtTextDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_text(new QPlainTextEdit(this))
    , m_font(new KFontComboBoxEx(this))
    , m_size(new KComboBox(this))
    , m_bold(new QToolButton(this))
    , m_italic(new QToolButton(this))
{
    setWindowTitle(tr("Edit WordArt Text"));
    setWndClassName(this, "KxEditWordArtTextDlg");
    for (const int size : { 8, 10, 12, 14, 16, 18, 20, 24, 28, 32, 36, 40, 44, 48, 54, 60, 66, 72, 80, 88, 96 })
        m_size->addItem(QString::number(size));
    m_size->setEditable(true);
    m_text->setAccessibleName(tr("Text"));
    auto *row = new QHBoxLayout;
    row->addWidget(m_font, 1);
    row->addWidget(m_size);
    const std::tuple<QToolButton *, QString, QString> buttons[]
        = { { m_bold, QStringLiteral("Bold"), tr("Bold") }, { m_italic, QStringLiteral("Italic"), tr("Italic") } };
    for (const auto &[button, icon, name] : buttons) {
        button->setIcon(KApplication::loadIcon(icon));
        button->setToolTip(name);
        button->setCheckable(true);
        row->addWidget(button);
    }
    auto *box = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    // QDialog::accept is virtual, so this connection ends in the accept below, which writes the
    // changes.
    connect(box, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(box, &QDialogButtonBox::rejected, this, &QDialog::reject);
    auto *column = new QVBoxLayout(this);
    column->addLayout(row);
    column->addWidget(m_text, 1);
    column->addWidget(box);
    m_text->setFocus();
    resize(px(460), px(320));
}

int KxEditWordArtTextDlg::dialogType() const
{
    return WordArtTextDialog;
}

TextTarget KxEditWordArtTextDlg::texts() const
{
    const std::vector<TextPiece> selected = textsToFormat(objParam()).pieces();
    if (selected.empty())
        return {};
    // Only the first selected piece is edited. A mere caret has length 0 and stands for the whole
    // text of its frame.
    return TextTarget({ selected.front().length() ? selected.front() : wholeText(selected.front().frame()) });
}

KxEditWordArtTextDlg::Fields KxEditWordArtTextDlg::fields() const
{
    return { m_text->toPlainText(), m_font->family(), m_size->currentText().toDouble(), m_bold->isChecked(),
        m_italic->isChecked() };
}

HRESULT KxEditWordArtTextDlg::dialogUpdate()
{
    const TextTarget text = texts();
    if (!text.isAlive())
        return E_FAIL; // an object, a picture
    // Paragraph ends and line breaks are lines here.
    QString plain = text.text(), family;
    plain.replace(QLatin1Char('\r'), QLatin1Char('\n')).replace(QLatin1Char('\v'), QLatin1Char('\n'));
    m_text->setPlainText(plain);
    int bold = 0, italic = 0;
    const zbase::tv_stdptr<KTextFontBase> font = text.first().font();
    font->GetBold(&bold);
    font->GetItalic(&italic);
    const IKFontInfo letters(text);
    if (letters.GetFontName(nullptr, &family) == S_OK && !family.isEmpty())
        m_font->selectFont(family);
    const int size = letters.shownFontSize();
    // The size comes in twentieths of a point: 360 shows as 18, 210 as 10.5. For 0 the box stays
    // empty, which fields() reads as 0 and accept leaves alone.
    m_size->setCurrentText(size ? QString::number(size / 20.0) : QString());
    m_bold->setChecked(bold);
    m_italic->setChecked(italic);
    // Taken from the controls, not from the text, and after all of them are set: what a control
    // shows differently then doesn't count as an edit.
    m_shown = fields();
    return S_OK;
}

void KxEditWordArtTextDlg::accept()
{
    const Fields now = fields();
    const TextTarget text = texts();
    changeInStep(KxApplication::coreApplication(), tr("Edit Text"), [&] {
        text.editAndFit([&] {
            HRESULT hr = S_OK;
            // Untouched text isn't written back, so its line breaks stay \v, though the box shows
            // them like paragraph ends.
            if (now.text != m_shown.text) {
                QString plain = now.text;
                // One character replaces one, so plain.size() is right whether it is evaluated
                // before or after the replacement.
                hr = text.range()->InsertText(wstr(plain.replace(QLatin1Char('\n'), QLatin1Char('\r'))), plain.size(), text.first().font().get());
            }
            const IKFontInfo letters(text);
            if (now.family != m_shown.family && SUCCEEDED(hr))
                hr = letters.ApplyFont(0, now.family);
            if (now.size > 0 && now.size != m_shown.size && SUCCEEDED(hr))
                hr = letters.SetFontSize(now.size);
            if ((now.bold == m_shown.bold && now.italic == m_shown.italic) || FAILED(hr))
                return hr;
            // Bold and italic are compared and written separately: switching one leaves the other
            // as it is in every piece.
            return text.changeFonts([&](IKTextFont *font, const TextPiece &) {
                if (now.bold != m_shown.bold)
                    font->SetBold(now.bold);
                return now.italic != m_shown.italic ? font->SetItalic(now.italic) : S_OK;
            });
        });
    });
    KxShellDialog::accept();
}
