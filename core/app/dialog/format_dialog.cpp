/*
 * Holds three dialogs that change shapes and their text. The two for formats show a pane of tabs
 * and are themselves the factory whose addGroups fills these; their dialogUpdate opens an undo
 * step and hands the shapes to the pane, and done closes the step according to the result. The one
 * for decorative text keeps no step open: getTextInfo loads its widgets, and accept writes text
 * and font to the pieces within one step. The shapes come from target in each case, which prefers
 * the object given to the dialog over the selection.
 */
#include "core/app/dialog/format_dialog.h"

#include "core/app/application/application.h"
#include "core/app/style/style.h"
#include "core/app/widgets/widgets.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_range.h"
#include "core/drawing/text_face.h"
#include "core/edit/selected_formats.h"
#include "core/layer/application.h"
#include "core/layer/format_guard.h"
#include "core/text/text_range.h"

#include <QDialogButtonBox>
#include <QFontComboBox>
#include <QPlainTextEdit>
#include <QToolButton>
#include <QVBoxLayout>

using zbase::tv_stdptr;

namespace {

/// One page whose tabs are the given ones.
class PlainOption : public KxFormatOption {
public:
    using KxFormatOption::KxFormatOption;
    // Fixed, since one option carries all tabs; TabsPane asks for it by this same value.
    FormatOptionType type() const override { return FormatOptionShape; }
    const char *rawText() const override { return "Shape"; }
};

// accept and reject are virtual, so these connections reach a dialog's own override, such as
// KxEditWordArtTextDlg::accept.
void addButtons(QDialog *dialog, QVBoxLayout *column)
{
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, dialog);
    QObject::connect(buttons, &QDialogButtonBox::accepted, dialog, &QDialog::accept);
    QObject::connect(buttons, &QDialogButtonBox::rejected, dialog, &QDialog::reject);
    column->addWidget(buttons);
}

/// All that happens while the dialog is open is one undo step, or none.
bool openStep(bool open)
{
    // dialogUpdate can run again while the dialog is up. The flag it passes keeps begin from being
    // called twice for the one end in done.
    if (!open)
        KFormatStaticTransGuard::instance().begin(KxApplication::coreApplication());
    return true;
}

// A pane with a fixed list of tabs, given by the dialog, all of them under a single option.
class TabsPane : public KxFormattingTp {
public:
    TabsPane(QWidget *parent, IFormatFactory *factory, std::vector<FormatPropertyType> tabs)
        : KxFormattingTp(nullptr, parent, factory)
        , m_wanted(std::move(tabs))
    {
    }
    KxFormatOption *_createOption(FormatOptionType) override { return new PlainOption(this); }
    bool _updateUi() override
    {
        // Only the first update builds the tabs. Later ones find the option in place and go
        // straight to the base class, else the tabs would be added again.
        if (options().isEmpty()) {
            KxFormatOption *option = _getOption(FormatOptionShape);
            for (const FormatPropertyType type : m_wanted)
                option->addProperty(option->getProperty(type));
            _addOption(option);
        }
        return KxFormattingTp::_updateUi();
    }

private:
    std::vector<FormatPropertyType> m_wanted;
};

/// What the dialog was opened for, else what is selected.
tv_stdptr<IKShapeRange> target(IUnknown *object)
{
    if (const auto own = zbase::queryInterface<IKShapeRange>(object))
        return own;
    // Without an application there is no view to ask, and the result is null.
    IKApplication *application = KxApplication::coreApplication();
    return tv_stdptr<IKShapeRange>(application ? selectedShapes(application->activeView()) : nullptr);
}

// Without a range the list stays empty, so a caller has to check isAlive before it uses the first
// text, as getTextInfo does.
TextTarget textOf(IUnknown *object)
{
    QList<drawing::AbstractShape *> shapes;
    if (const auto range = target(object))
        _gatherShapes(range.get(), GatherAsSelected, shapes);
    return textsIn(shapes);
}

}

class KxFormatShapeDlg::Pane : public TabsPane {
public:
    using TabsPane::TabsPane;
};

// The dialog is passed twice: as the parent widget and as the factory.
KxFormatShapeDlg::KxFormatShapeDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_pane(new Pane(this, this, { FormatPropertyFillLine, FormatPropertyEffects, FormatPropertySize, FormatPropertyPicture, FormatPropertyTextBox }))
{
    setWindowTitle(tr("Format Shape"));
    setWndClassName(this, "KxFormatShapeDlg");
    auto *column = new QVBoxLayout(this);
    column->addWidget(m_pane, 1);
    addButtons(this, column);
    resize(px(420), px(620));
}

KxFormatShapeDlg::~KxFormatShapeDlg() = default;

// Puts the groups into one tab. The cases match the kinds listed in the constructor; a kind added
// only there would get no groups from here.
void KxFormatShapeDlg::addGroups(KxFormattingTp *pane, KxFormatProperty *property)
{
    switch (property->type()) {
    case FormatPropertyFillLine: return property->addFillLine(pane);
    case FormatPropertyEffects:
        property->addEffects(pane);
        return property->add3D(pane);
    case FormatPropertySize:
        property->addSize(pane);
        return property->addAltText(pane);
    case FormatPropertyPicture:
        // Without the FormatPicture bit the picture tab gets no groups.
        if (pane->formatTypes() & FormatPicture)
            property->addPicEffects(pane);
        return;
    case FormatPropertyTextBox: return property->addTextBox(pane);
    default: return;
    }
}

HRESULT KxFormatShapeDlg::dialogUpdate()
{
    m_open = openStep(m_open);
    m_pane->taskpaneUpdate(envParam(), target(objParam()).get());
    auto *wrapper = qobject_cast<KxFormatShapeApiWrapperBase *>(apiWrapper());
    // The position page is made once, and only if the wrapper is of the kind that offers one.
    // Where createPositionPage returns null, the next update asks again.
    if (!wrapper || m_position)
        return S_OK;
    QString title;
    m_position = wrapper->createPositionPage(this, &title);
    if (m_position) {
        // The pane is at 0 and the buttons are at 1, so the page goes between them. The cast holds
        // because the constructor installs a QVBoxLayout.
        static_cast<QVBoxLayout *>(layout())->insertWidget(1, m_position);
        m_position->readFromWrapper(wrapper);
    }
    return S_OK;
}

void KxFormatShapeDlg::done(int result)
{
    // The position page is written on OK only, and before end, so that its changes belong to the
    // same undo step as the others.
    if (result == Accepted && m_position)
        m_position->writeToWrapper(apiWrapper());
    // exchange clears the flag while reading it: the step ends once even if done runs twice, and
    // not at all if dialogUpdate never opened one.
    if (std::exchange(m_open, false))
        KFormatStaticTransGuard::instance().end(result == Accepted);
    KxShellDialog::done(result);
}

class KxFillEffectsDlg::Pane : public TabsPane {
public:
    using TabsPane::TabsPane;
};

KxFillEffectsDlg::KxFillEffectsDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_pane(new Pane(this, this, { FormatPropertyFillLine }))
{
    setWindowTitle(tr("Fill Effects"));
    setWndClassName(this, "KxFillEffectsDlg");
    auto *column = new QVBoxLayout(this);
    column->addWidget(m_pane, 1);
    addButtons(this, column);
    resize(px(380), px(560));
}

KxFillEffectsDlg::~KxFillEffectsDlg() = default;

// The only tab is of the same kind as the first in KxFormatShapeDlg, but is filled by addFill
// instead of addFillLine. With one tab there is no type to tell apart.
void KxFillEffectsDlg::addGroups(KxFormattingTp *pane, KxFormatProperty *property)
{
    property->addFill(pane);
}

HRESULT KxFillEffectsDlg::dialogUpdate()
{
    m_open = openStep(m_open);
    m_pane->taskpaneUpdate(envParam(), target(objParam()).get());
    return S_OK;
}

// Cancelling passes false to end, accepting true; either way the step is closed before the base
// class finishes the dialog.
void KxFillEffectsDlg::done(int result)
{
    if (std::exchange(m_open, false))
        KFormatStaticTransGuard::instance().end(result == Accepted);
    KxShellDialog::done(result);
}

// --- Decorative text

KxEditWordArtTextDlg::KxEditWordArtTextDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_text(new QPlainTextEdit(this))
    , m_font(new QFontComboBox(this))
    , m_size(new KComboBox(this))
    , m_bold(new QToolButton(this))
    , m_italic(new QToolButton(this))
{
    setWindowTitle(tr("Edit WordArt Text"));
    setWndClassName(this, "KxEditWordArtTextDlg");
    for (int size : { 8, 10, 12, 14, 16, 18, 20, 24, 28, 32, 36, 40, 44, 48, 54, 60, 66, 72, 80, 88, 96 })
        m_size->addItem(QString::number(size));
    m_size->setEditable(true);
    // Stands until getTextInfo finds a size above zero.
    m_size->setCurrentText(QStringLiteral("36"));
    m_bold->setIcon(KApplication::loadIcon(QStringLiteral("Bold")));
    m_bold->setToolTip(tr("Bold"));
    m_italic->setIcon(KApplication::loadIcon(QStringLiteral("Italic")));
    m_italic->setToolTip(tr("Italic"));
    auto *row = new QHBoxLayout;
    row->addWidget(m_font, 1);
    row->addWidget(m_size);
    for (QToolButton *button : { m_bold, m_italic }) {
        button->setCheckable(true);
        row->addWidget(button);
    }
    auto *column = new QVBoxLayout(this);
    column->addLayout(row);
    column->addWidget(m_text, 1);
    addButtons(this, column);
    resize(px(460), px(320));
}

// The text must end with a zero, as fromUtf16 gets no length.
void KxEditWordArtTextDlg::setArtText(const WCHAR *text)
{
    m_text->setPlainText(QString::fromUtf16(text));
}

// Name, size, bold and italic come from the first text alone, though accept writes them to all
// pieces. With no text the widgets stay as they are, m_exists is false and the result is still
// S_OK.
HRESULT KxEditWordArtTextDlg::getTextInfo()
{
    const TextTarget text = textOf(objParam());
    m_exists = false;
    if (!text.isAlive())
        return S_OK;
    const drawing::AbstractShape *shape = text.first().shape();
    // This decides only the flag: a text whose shape lacks the property is loaded all the same.
    m_exists = shape && shape->hasVmlArtTextProp();
    // Paragraph ends and line breaks are lines here.
    QString plain = text.text();
    plain.replace(QLatin1Char('\r'), QLatin1Char('\n')).replace(QLatin1Char('\v'), QLatin1Char('\n'));
    m_text->setPlainText(plain);
    const tv_stdptr<KTextFontBase> font = text.first().font();
    BSTR family = nullptr;
    int size = 0, bold = 0, italic = 0;
    if (SUCCEEDED(font->GetName(&family, IKTextFont::Latin)) && family)
        m_font->setCurrentFont(QFont(QString::fromUtf16(family)));
    // Freed outside the condition, so also after a failed call; null is accepted.
    SysFreeString(family);
    font->GetSize(&size);
    font->GetBold(&bold);
    font->GetItalic(&italic);
    // The size is in twentieths of a point, so 720 shows as 36.
    if (size > 0)
        m_size->setCurrentText(QString::number(size / 20.0));
    m_bold->setChecked(bold);
    m_italic->setChecked(italic);
    return S_OK;
}

void KxEditWordArtTextDlg::accept()
{
    // Paragraphs end with a carriage return in the document, so the lines "A" and "B" go out as
    // "A\rB".
    const QString text = m_text->toPlainText().replace(QLatin1Char('\n'), QLatin1Char('\r'));
    // Gives 0 for anything that isn't a number, and the size is then left alone below. Like
    // QString::number, which filled the box, it uses a decimal point in every locale.
    const double size = m_size->currentText().toDouble();
    const TextTarget target = textOf(objParam());
    changeInStep(KxApplication::coreApplication(), tr("Edit Text"), [&] {
        target.editAndFit([&] {
            for (const TextPiece &piece : target.pieces()) {
                // The font is prepared first, because InsertText takes it along with the text.
                // Each piece receives the whole text, so several selected shapes end up with the
                // same words.
                const tv_stdptr<KTextFontBase> font = piece.font();
                font->SetName(wstr(m_font->currentFont().family()), IKTextFont::Latin);
                if (size > 0)
                    font->SetSize(qRound(size * 20));
                font->SetBold(m_bold->isChecked());
                font->SetItalic(m_italic->isChecked());
                piece.range()->InsertText(wstr(text), text.size(), font.get());
            }
            return S_OK;
        });
    });
    KxShellDialog::accept();
}
