/*
 * Lets the user pick a bullet or a numbering for the selected text, with size, color and first
 * number. dialogUpdate() reads the present list into m_shown and fills both pages from it;
 * accept() compares the widgets with m_shown and writes the differences. m_color stays empty until
 * a color is chosen. A picture goes another way: setPict() applies it at once and closes the
 * dialog.
 */
#include "vyn/ui/dialogs/format/bullets_dialog.h"

#include "core/app/application/application.h"
#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/app/dialog/symbol_dialog.h"
#include "core/app/dialog/text_dialogs.h"
#include "core/app/gallery/color_combo.h"
#include "core/app/style/draw_help.h"
#include "core/drawing/contrast.h"
#include "core/layer/format_guard.h"
#include "core/runtime/texts.h"
#include "core/text/fonts.h"
#include "vyn/api/interfaces/text.h"
#include "vyn/automation/text/bullets.h"
#include "vyn/commands/design/format_dialogs.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/ui/dialogs/format/list_spin_boxes.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>

using drawing::TextBulletColor;

// ------------------------------------------------------------------------------------------------------------- samples

BulletNumberGridWidget::BulletNumberGridWidget(const QVector<ListSample> &samples, bool isNumbers, QWidget *parent)
    : KGridCtrlEx(parent)
    , m_numbers(isNumbers)
{
    setCellSize({ 100, 100 });
    setColumnCount(4);
    setCellSpace(6);
    setSamples(samples);
}

void BulletNumberGridWidget::setSamples(const QVector<ListSample> &samples)
{
    m_samples = samples;
    // One cell more than samples: cell 0 stands for no list, and sample i sits in cell i + 1.
    setCellCount(samples.size() + 1);
    update();
}

// Returns whether the sample was among those shown. An unknown one takes the place of the last
// sample and is selected there.
bool BulletNumberGridWidget::selectSample(const ListSample &sample)
{
    // Fonts of letters have the same bullets, and the text may say none.
    const auto symbols = [](const ListSample &of) { return TxFonts::isSymbolFont(of.font) ? of.font : QString(); };
    for (int i = 0; i < m_samples.size(); ++i) {
        // Numberings are told apart by their sign alone. For bullets the same sign in Wingdings
        // and in Arial differs, while Arial and Calibri both count as an empty font and match.
        if (m_samples.at(i).sign != sample.sign || (!m_numbers && symbols(m_samples.at(i)) != symbols(sample)))
            continue;
        setSelectedCell(i + 1);
        return true;
    }
    // There is no last sample to replace.
    if (m_samples.isEmpty())
        return true;
    m_samples.last() = sample;
    setSelectedCell(m_samples.size());
    update();
    return false;
}

const ListSample *BulletNumberGridWidget::selectedSample() const
{
    const int cell = selectedCell();
    // Null for cell 0 as well as for no selection (-1), so whoever must tell "no list" from
    // "untouched" has to look at selectedCell(). The pointer leads into m_samples and does not
    // outlast setSamples().
    return cell > 0 && cell <= m_samples.size() ? &m_samples.at(cell - 1) : nullptr;
}

QString BulletNumberGridWidget::cellName(int cell) const
{
    return nameOfSample(cell > 0 ? m_samples.value(cell - 1) : ListSample(), m_numbers);
}

void BulletNumberGridWidget::setHeaderNumbBeg(int first)
{
    m_first = first;
    update();
}

void BulletNumberGridWidget::setColor(const QColor &color)
{
    m_color = color;
    update();
}

// An ignored key event goes on to the parent widgets and so reaches the dialog, where Enter
// presses the default button.
void BulletNumberGridWidget::keyPressEvent(QKeyEvent *event)
{
    // For the dialog
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        event->ignore();
    else
        KGridCtrlEx::keyPressEvent(event);
}

void BulletNumberGridWidget::paintCellContent(QPainter *painter, const QRect &rect, int cell)
{
    const KSkinColors &skin = KAppSkin::instance()->colors();
    const QRect box = rect.adjusted(px(4), px(4), -px(4), -px(4));
    // An invalid color, which showColor() passes for bullets that follow the text, gives the
    // skin's text color.
    const QColor ink = m_color.isValid() ? drawing::readableOn(m_color, skin.surface, skin.surface) : skin.text; // slides may be dark or light
    if (!cell)
        KDrawHelpFunc::drawColorText(painter, box, Qt::AlignCenter, cellName(cell), skin.text);
    else if (m_numbers)
        drawNumberingSample(painter, box, m_samples.at(cell - 1).sign, m_first, ink);
    else
        drawBulletSample(painter, box, m_samples.at(cell - 1), ink);
}

// -------------------------------------------------------------------------------------------------------------- dialog

KxBulletsNumberingDlg::KxBulletsNumberingDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_tabs(new QTabWidget(this))
    , m_pages { makePage(bulletSamples(), false, tr("Bulleted")), makePage(numberSamples(), true, tr("Numbered")) }
    , m_reset(new QPushButton(tr("R&eset"), this))
{
    // makePage() has already run for both pages in the initializer list and created m_first, which
    // the connections below need.
    setWindowTitle(tr("Bullets and Numbering"));
    setWndClassName(this, "KxBulletsNumberingDlg");
    registerPageControl(m_tabs);
    // Both pages show one size. The two connections do not chase each other, because a spin box
    // sends valueChanged only when its value really changes.
    connect(m_pages[0].size, QOverload<int>::of(&QSpinBox::valueChanged), m_pages[1].size, &QSpinBox::setValue);
    connect(m_pages[1].size, QOverload<int>::of(&QSpinBox::valueChanged), m_pages[0].size, &QSpinBox::setValue);
    connect(m_first, QOverload<int>::of(&QSpinBox::valueChanged), this, [this](int first) {
        BulletNumberGridWidget *numbers = m_pages[1].grid;
        numbers->setHeaderNumbBeg(first);
        if (m_tabs->currentIndex() != 1 || numbers->selectedSample())
            return;
        numbers->setSelectedCell(1); // whoever says where numbers begin wants some
        // Clears the selection of the bullets and enables size and color.
        cellChosen(1);
    });
    connect(m_reset, &QPushButton::clicked, this, &KxBulletsNumberingDlg::reset);

    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    connect(buttons, &QDialogButtonBox::accepted, this, &KxBulletsNumberingDlg::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    buttons->addButton(m_reset, QDialogButtonBox::ResetRole);
    auto *column = new QVBoxLayout(this);
    column->addWidget(m_tabs);
    column->addWidget(buttons);
    // Ties the window to the size of its contents; it cannot be resized by hand.
    column->setSizeConstraint(QLayout::SetFixedSize);
}

int KxBulletsNumberingDlg::dialogType() const
{
    return BulletsNumberingDialog;
}

KxBulletsNumberingDlg::Page KxBulletsNumberingDlg::makePage(
    const QVector<ListSample> &samples, bool isNumbers, const QString &title)
{
    constexpr int Least = 25, Most = 400; // per cent, as files hold it
    auto *page = new QWidget(m_tabs);
    const Page made { new BulletNumberGridWidget(samples, isNumbers, page), new SpSpinBox(Least, Most, page),
        new KColorCombobox(page) };
    made.size->setSingleStep(5);
    made.size->setSuffix(tr("% of text"));
    made.color->init(KxColorRectDraw::instance(), false, false);
    made.color->getExtraColors()->setVisible(false);
    made.color->getFillEffect()->setVisible(false);
    connect(made.color, &KColorCombobox::currentColorChanged, this,
        [this](const KThemeColorItem &color) { setColor(TextBulletColor(color)); });
    // The automatic color is no fixed color but means following the text, so it is handled apart
    // from currentColorChanged.
    connect(made.color->getAutoColor(), &KGalleryGroup::itemClick, this, [this] { setColor(TextBulletColor::followText()); });
    connect(made.grid, &KGridCtrlEx::cellSelected, this, &KxBulletsNumberingDlg::cellChosen);
    connect(made.grid, &KGridCtrlEx::cellDoubleClicked, this, &KxBulletsNumberingDlg::accept);

    auto *form = new QFormLayout;
    form->addRow(tr("S&ize:"), made.size);
    form->addRow(tr("&Color:"), made.color);
    auto *bar = new QHBoxLayout;
    bar->addLayout(form);
    bar->addStretch();
    // Only the call for numbers creates m_first; the page for bullets has the buttons for pictures
    // and symbols in its place.
    if (isNumbers) {
        constexpr int MostNumber = 32767;
        m_first = new BulletsNumbSpinBox(page);
        m_first->setRange(1, MostNumber);
        auto *first = new QFormLayout;
        first->addRow(tr("Begin a&t:"), m_first);
        bar->addLayout(first);
    } else {
        auto *more = new QVBoxLayout;
        auto *picture = new QPushButton(tr("&Picture..."), page), *other = new QPushButton(tr("C&ustomize..."), page);
        connect(picture, &QPushButton::clicked, this, &KxBulletsNumberingDlg::setPict);
        connect(other, &QPushButton::clicked, this, &KxBulletsNumberingDlg::customize);
        more->addWidget(picture);
        more->addWidget(other);
        bar->addLayout(more);
    }
    auto *column = new QVBoxLayout(page);
    column->addWidget(made.grid);
    column->addLayout(bar);
    m_tabs->addTab(page, title);
    return made;
}

void KxBulletsNumberingDlg::cellChosen(int cell)
{
    for (const Page &page : m_pages) {
        // At most one grid holds a sample. Choosing one leaves the other grid without selection
        // (-1), while choosing "no list" selects cell 0 in both, so the pages agree.
        if (page.grid != this->page().grid)
            page.grid->setSelectedCell(cell ? -1 : 0);
        page.size->setEnabled(cell != 0);
        page.color->setEnabled(cell != 0);
    }
    m_first->setEnabled(cell != 0);
}

HRESULT KxBulletsNumberingDlg::dialogUpdate()
{
    // Without text to format the dialog fails to open.
    const TextTarget text = textsToFormat(objParam());
    if (text.isEmpty())
        return E_FAIL;
    m_shown = txListOf(text);
    // The caller may ask for a kind of list; otherwise the text's own decides. The comparison
    // serves as index: 1 for numbers, 0 for everything else.
    const int wanted = userData() ? *static_cast<const int *>(userData()) : m_shown.type;
    m_tabs->setCurrentIndex(wanted == TxNumberList);
    m_reset->setEnabled(false);
    // On the page for numbers this can select cell 1 through the connection made in the
    // constructor. The loop that sets the cells therefore has to come later.
    m_first->setValue(m_shown.first);
    // Sizes are fractions of the text's size: 0.75 shows as 75, and none given as 100. The other
    // page follows by its connection.
    m_pages[0].size->setValue(qRound(m_shown.size.value_or(1) * 100));
    showColor(m_shown.color.value_or(TextBulletColor::followText()));
    // Showing a color is not choosing one: with m_color empty, accept() leaves the text's colors
    // as they are.
    m_color.reset();
    // -1 means a list for which no cell is chosen yet; if it stays so, accept() does not touch the
    // kind of list.
    for (const Page &page : m_pages)
        page.grid->setSelectedCell(m_shown.type == TxNoList ? 0 : -1);
    // Lists that differ, and pictures, have no sample.
    if (m_shown.type == TxBulletList || m_shown.type == TxNumberList) {
        BulletNumberGridWidget *grid = m_pages[m_shown.type == TxNumberList].grid;
        const bool isKnown = grid->selectSample({ m_shown.sign, m_shown.font, {} });
        // An unknown bullet has replaced the last sample, so there is something to reset.
        m_reset->setEnabled(!isKnown && m_shown.type == TxBulletList);
        if (const ListSample *sample = grid->selectedSample())
            m_shown.font = sample->font; // so that the text keeps its own one unless people choose another bullet
    }
    for (const Page &page : m_pages) {
        page.size->setEnabled(m_shown.type != TxNoList);
        page.color->setEnabled(m_shown.type != TxNoList);
    }
    return S_OK;
}

void KxBulletsNumberingDlg::showColor(const TextBulletColor &color)
{
    // Stays invalid for bullets that follow the text, while the color box shows the color of its
    // automatic entry.
    const QColor seen = color.hasBuClr() ? KThemeColorItem(color.color()).toQColor() : QColor();
    for (const Page &page : m_pages) {
        // The cast relies on the first item of the automatic group being a KxAutoColorItem.
        const auto *automatic = static_cast<KxAutoColorItem *>(page.color->getAutoColor()->item(0));
        page.color->setCurrentColor(color.hasBuClr() ? KThemeColorItem(color.color()) : automatic->getColor(), false);
        page.grid->setColor(seen);
    }
}

void KxBulletsNumberingDlg::setColor(const TextBulletColor &color)
{
    // Unlike showColor() alone, this records the color as the user's choice, which accept() will
    // write.
    m_color = color;
    showColor(color);
}

// --------------------------------------------------------------------------------------------------- pictures, symbols

void KxBulletsNumberingDlg::setPict()
{
    const QString file = promptPictureFileName(this);
    const TextTarget text = textsToFormat(objParam(), true);
    zbase::tv_stdptr<vynoldapi::BulletFormat> bullets;
    // An empty name means that the file dialog was cancelled.
    if (file.isEmpty() || FAILED(CreateBulletFormat(nullptr, text, bullets.put())))
        return;
    // Starts as a failure, so the dialog stays open unless Picture() has run and succeeded.
    HRESULT hr = E_FAIL;
    changeInStep(KxApplication::coreApplication(), windowTitle(), [&] { hr = bullets->Picture(zbase::tv_bstr(file).get()); });
    // Goes past this class's own accept(), which would compare the grids with m_shown and might
    // write a list over the picture.
    if (SUCCEEDED(hr))
        KxShellDialog::accept();
}

namespace {

/// What the symbol dialog gives goes into the last cell. Counted, since that dialog keeps it a little longer than it shows.
struct SymbolForBullet : ISymbolSelection {
    Z_MAP_BEGIN(SymbolForBullet)
    Z_ITEM(ISymbolSelection)
    Z_MAP_END
    HRESULT getCurrent(BSTR *font, int *character, int *) override
    {
        // Without a selected bullet the symbol dialog gets no font and character 0.
        const ListSample *sample = grid->selectedSample();
        *font = sample ? bstrFrom(sample->font) : nullptr;
        *character = sample ? sample->sign : 0;
        return S_OK;
    }
    HRESULT insert(const WCHAR *font, int character, int) override
    {
        // A symbol that is among the samples is selected where it is; another one replaces the
        // last. When several are inserted one after the other, the last stays selected.
        grid->selectSample({ character, toQString(font), {} });
        isChosen = true;
        return S_OK;
    }
    HRESULT setSelection(IUnknown *) override { return E_NOTIMPL; }

    BulletNumberGridWidget *grid = nullptr;
    bool isChosen = false;
};

}

void KxBulletsNumberingDlg::customize()
{
    const auto symbol = zbase::adoptPtr(zbase::KComObject<SymbolForBullet>::create());
    // Must be set before the dialog runs, since getCurrent() and insert() use it unchecked.
    symbol->grid = m_pages[0].grid;
    runDialog(KxSymbolDlg::Id, symbol.get());
    if (!symbol->isChosen)
        return;
    // insert() deals with the grid of bullets alone; this brings the other grid and the fields
    // into line.
    cellChosen(m_pages[0].grid->selectedCell());
    m_reset->setEnabled(true);
}

void KxBulletsNumberingDlg::reset()
{
    const QString question = tr("Do you want to reset the library as default?");
    if (zMessageBox(this, question, windowTitle(), BoxOkCancel | BoxQuestion) != AnswerOk)
        return;
    // Brings back the sample that an unknown bullet or a symbol had replaced.
    m_pages[0].grid->setSamples(bulletSamples());
    m_first->setValue(1);
    m_pages[0].size->setValue(100);
    // Counts as a choice, so OK then writes that bullets follow the text's color.
    setColor(TextBulletColor::followText());
    m_reset->setEnabled(false);
}

// ------------------------------------------------------------------------------------------------------------- writing

void KxBulletsNumberingDlg::accept()
{
    const Page &page = this->page();
    const bool isNumbers = m_tabs->currentIndex() == 1;
    const int cell = page.grid->selectedCell();
    // With cell 0 the size is disabled and has no meaning, so it is not checked. A size that fails
    // keeps the dialog open.
    if (cell && !page.size->check())
        return;
    // Only what people changed is written: the rest may follow a style, or differ from paragraph to paragraph.
    TxListFormat format;
    format.type = TxListFormat::SameList;
    const ListSample *sample = page.grid->selectedSample();
    // No selection (-1) is no change. Cell 0 is one if the text had a list. A sample is one if
    // kind, sign or, for numbers, the first number differs: the same numbering begun at 5 instead
    // of 1 is written anew.
    const bool isOther = cell >= 0
        && (!sample ? m_shown.type != TxNoList
                    : m_shown.type != (isNumbers ? TxNumberList : TxBulletList) || sample->sign != m_shown.sign
                   || (isNumbers ? m_first->value() != m_shown.first : sample->font != m_shown.font));
    if (isOther) {
        format.type = !sample ? TxNoList : isNumbers ? TxNumberList : TxBulletList;
        format.sign = sample ? sample->sign : -1;
        format.font = sample ? sample->font : QString();
        format.first = m_first->value();
    }
    // Compared in whole per cent, as shown: a size of 0.333 appears as 33 and is not rewritten as
    // 0.33 when left alone.
    if (page.size->value() != qRound(m_shown.size.value_or(1) * 100))
        format.size = float(page.size->value()) / 100;
    format.color = m_color;
    // If nothing changed, the dialog closes without touching the document.
    if (isOther || format.size || format.color) {
        const TextTarget text = textsToFormat(objParam(), true);
        changeInStep(KxApplication::coreApplication(), NamedText("Bullets And Numbering").text(), [&] { text.editAndFit([&] { return txSetList(text, format); }); });
    }
    KxShellDialog::accept();
}
