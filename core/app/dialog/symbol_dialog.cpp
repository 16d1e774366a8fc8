/*
 * Shows the characters that a font has, by Unicode block, and puts the chosen one into the text
 * through the dialog's object parameter. A change of font or block refills the grid, and the
 * current cell then drives the preview, the code label and the Insert button. Inserting sends the
 * character to the object, adds it to a list in the settings and redraws the row of recent buttons
 * from that list. A symbol carries a font name only if the font was meant, by the user, by the
 * selected text or by a recent entry.
 */
#include "core/app/dialog/symbol_dialog.h"

#include "core/app/style/draw_help.h"
#include "core/app/widgets/widgets.h"
#include "core/runtime/settings.h"
#include "core/text/fonts.h"

#include <QDialogButtonBox>
#include <QFontComboBox>
#include <QFormLayout>
#include <QPainter>
#include <QRawFont>
#include <QScrollArea>
#include <QToolButton>

namespace {

struct Block {
    uint first, last;
    const char *name;
};
// Both ends of a range belong to it. The position here is the block number, and the grid lists
// characters in this order. A new block needs no other change, since the combo box and the grid
// both run over the table.
constexpr Block Blocks[] = {
    { 0x21, 0x7E, QT_TRANSLATE_NOOP("KxSymbolDlg", "Basic Latin") },
    { 0xA1, 0xFF, QT_TRANSLATE_NOOP("KxSymbolDlg", "Latin-1 Supplement") },
    { 0x100, 0x24F, QT_TRANSLATE_NOOP("KxSymbolDlg", "Latin Extended") },
    { 0x250, 0x2AF, QT_TRANSLATE_NOOP("KxSymbolDlg", "IPA Extensions") },
    { 0x2B0, 0x2FF, QT_TRANSLATE_NOOP("KxSymbolDlg", "Spacing Modifier Letters") },
    { 0x300, 0x36F, QT_TRANSLATE_NOOP("KxSymbolDlg", "Combining Diacritical Marks") },
    { 0x370, 0x3FF, QT_TRANSLATE_NOOP("KxSymbolDlg", "Greek") },
    { 0x400, 0x52F, QT_TRANSLATE_NOOP("KxSymbolDlg", "Cyrillic") },
    { 0x590, 0x5FF, QT_TRANSLATE_NOOP("KxSymbolDlg", "Hebrew") },
    { 0x600, 0x6FF, QT_TRANSLATE_NOOP("KxSymbolDlg", "Arabic") },
    { 0x1E00, 0x1EFF, QT_TRANSLATE_NOOP("KxSymbolDlg", "Latin Extended Additional") },
    { 0x2000, 0x206F, QT_TRANSLATE_NOOP("KxSymbolDlg", "General Punctuation") },
    { 0x2070, 0x209F, QT_TRANSLATE_NOOP("KxSymbolDlg", "Superscripts and Subscripts") },
    { 0x20A0, 0x20CF, QT_TRANSLATE_NOOP("KxSymbolDlg", "Currency Symbols") },
    { 0x2100, 0x214F, QT_TRANSLATE_NOOP("KxSymbolDlg", "Letterlike Symbols") },
    { 0x2150, 0x218F, QT_TRANSLATE_NOOP("KxSymbolDlg", "Number Forms") },
    { 0x2190, 0x21FF, QT_TRANSLATE_NOOP("KxSymbolDlg", "Arrows") },
    { 0x2200, 0x22FF, QT_TRANSLATE_NOOP("KxSymbolDlg", "Mathematical Operators") },
    { 0x2300, 0x23FF, QT_TRANSLATE_NOOP("KxSymbolDlg", "Miscellaneous Technical") },
    { 0x2460, 0x24FF, QT_TRANSLATE_NOOP("KxSymbolDlg", "Enclosed Alphanumerics") },
    { 0x2500, 0x259F, QT_TRANSLATE_NOOP("KxSymbolDlg", "Box Drawing") },
    { 0x25A0, 0x25FF, QT_TRANSLATE_NOOP("KxSymbolDlg", "Geometric Shapes") },
    { 0x2600, 0x26FF, QT_TRANSLATE_NOOP("KxSymbolDlg", "Miscellaneous Symbols") },
    { 0x2700, 0x27BF, QT_TRANSLATE_NOOP("KxSymbolDlg", "Dingbats") },
    { 0x3000, 0x303F, QT_TRANSLATE_NOOP("KxSymbolDlg", "CJK Symbols and Punctuation") },
    { 0x3040, 0x30FF, QT_TRANSLATE_NOOP("KxSymbolDlg", "Hiragana and Katakana") },
    { 0xE000, 0xF8FF, QT_TRANSLATE_NOOP("KxSymbolDlg", "Private Use") }, // symbol and music fonts keep their pictures here
    { 0x1D100, 0x1D1FF, QT_TRANSLATE_NOOP("KxSymbolDlg", "Musical Symbols") },
};
constexpr int BlockCount = int(std::size(Blocks));
// Serves both as the number of buttons and as the limit of the stored list.
constexpr int RecentCount = 16;

/// "Font|code" of each.
QStringList recentEntries()
{
    // The default stands in only while nothing is stored. Its entries have nothing before the bar,
    // so they come in the font of the text.
    return KxSettings().value(QStringLiteral("RecentSymbols"), QStringLiteral("|8364,|163,|165,|169,|174,|8482,|177,|8800,|8804,|8805,|247,|215,|8734,|181,|945,|937"))
        .toString()
        .split(QLatin1Char(','), Qt::SkipEmptyParts);
}

}

QVector<KSymbol> recentSymbols()
{
    QVector<KSymbol> symbols;
    // "|8364" gives an empty font and 8364, which is U+20AC. A code that is no number becomes 0,
    // and showRecent() leaves the button of such an entry blank.
    for (const QString &entry : recentEntries())
        symbols.append({ entry.section(QLatin1Char('|'), 0, 0), entry.section(QLatin1Char('|'), 1).toUInt() });
    return symbols;
}

// Font and character together make an entry, so the same character in another font gets a place of
// its own.
void rememberSymbol(const KSymbol &symbol)
{
    QStringList recent = recentEntries();
    const QString entry = QStringLiteral("%1|%2").arg(symbol.font).arg(symbol.character);
    if (recent.contains(entry))
        return; // people find it where it was
    recent.prepend(entry);
    // What lies beyond the limit falls off the end: the default list has 16 entries, so the first
    // new symbol pushes out 937.
    KxSettings().setValue(QStringLiteral("RecentSymbols"), QStringList(recent.mid(0, RecentCount)).join(QLatin1Char(',')));
}

KSymbolGrid::KSymbolGrid(QWidget *parent)
    : KGridCtrlEx(parent)
{
    setColumnCount(16);
    setCellSize(QSize(28, 28));
    setAccessibleName(KxSymbolDlg::tr("Symbols"));
}

// Takes an index of Blocks, so the -1 that stands for all blocks must not come here. The
// translation context has to be the one that the table's names are marked with, or they stay
// untranslated.
QString KSymbolGrid::blockName(int block)
{
    return KxSymbolDlg::tr(Blocks[block].name);
}

void KSymbolGrid::setFontAndBlock(const QString &family, int block)
{
    // Read before the list is cleared, because the cell number means another character afterwards.
    // Without a selection this is 0, which no block contains.
    const uint before = character(selectedCell());
    m_family = family;
    m_characters.clear();
    // The raw font answers for itself, so characters that Qt would borrow from a substitute font
    // when painting are left out.
    const QRawFont font = QRawFont::fromFont(QFont(family));
    for (int i = 0; i < BlockCount; ++i) {
        // For a block that wasn't asked for, the condition fails at once and the loop adds
        // nothing.
        for (uint c = Blocks[i].first; (block < 0 || block == i) && c <= Blocks[i].last; ++c) {
            if (font.supportsCharacter(c))
                m_characters.append(c);
        }
    }
    setCellCount(m_characters.size());
    // The same character stays selected if the new list has it; otherwise cellOf() gives -1 and
    // the first cell is taken.
    setSelectedCell(qMax(0, cellOf(before)));
    // The scroll area leaves its widget's size alone, so the grid must take its new height itself.
    resize(sizeHint());
    update();
}

// Pads to four hex digits and lets longer codes stand: 169 becomes U+00A9, 0x1D11E becomes
// U+1D11E.
static QString codeOf(uint character)
{
    return QStringLiteral("U+%1").arg(QString::number(character, 16).toUpper(), 4, QLatin1Char('0'));
}

QString KSymbolGrid::cellName(int cell) const
{
    const uint c = character(cell);
    // Converted from UCS-4 because characters above 0xFFFF, such as the musical symbols, take two
    // QChars.
    return QString::fromUcs4(&c, 1) + QLatin1String(", ") + codeOf(c);
}

void KSymbolGrid::paintCellContent(QPainter *painter, const QRect &rect, int cell)
{
    QFont font(m_family);
    font.setPixelSize(px(16));
    painter->setFont(font);
    painter->fillRect(rect, KAppSkin::instance()->colors().field);
    painter->setPen(KAppSkin::instance()->colors().text);
    const uint c = character(cell);
    painter->drawText(rect, Qt::AlignCenter, QString::fromUcs4(&c, 1));
}

KxSymbolDlg::KxSymbolDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_font(new QFontComboBox(this))
    , m_block(new KComboBox(this))
    , m_grid(new KSymbolGrid)
    , m_preview(new QLabel(this))
    , m_name(new QLabel(this))
{
    setWindowTitle(tr("Symbol"));
    setWndClassName(this, "KxSymbolDlg");
    m_font->setEditable(false);
    m_block->addItem(tr("All"));
    for (int i = 0; i < BlockCount; ++i)
        m_block->addItem(KSymbolGrid::blockName(i));

    auto *choice = new QHBoxLayout;
    const auto labelled = [&](const QString &text, QWidget *field) {
        auto *label = new QLabel(text, this);
        // The buddy makes the label's Alt key lead to the field.
        label->setBuddy(field);
        choice->addWidget(label);
        choice->addWidget(field, 1);
    };
    labelled(tr("&Font"), m_font);
    labelled(tr("S&ubset"), m_block);
    auto *area = new QScrollArea(this);
    // The area takes ownership of the grid, which was created without a parent.
    area->setWidget(m_grid);
    area->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    area->setFixedSize(m_grid->columnCount() * px(28) + px(18), px(28) * 8 + 2);
    area->setFocusPolicy(Qt::NoFocus);

    auto *recent = new QHBoxLayout;
    recent->setSpacing(px(1));
    for (int i = 0; i < RecentCount; ++i) {
        auto *button = new QToolButton(this);
        button->setFixedSize(rowPx(28), rowPx(28));
        m_recent.append(button);
        recent->addWidget(button);
        connect(button, &QToolButton::clicked, this, [this, i] {
            // Looked up at the click, not when the button is made, because an insertion shifts the
            // entries.
            const KSymbol symbol = recentSymbols().value(i);
            // An entry without a font is shown in the font that is chosen now, and m_isFontMeant
            // stays as it was.
            if (!symbol.font.isEmpty()) {
                m_font->setCurrentFont(QFont(symbol.font));
                m_isFontMeant = true;
            }
            // Back to "All", as the symbol may lie outside the chosen block. Setting the index
            // from code doesn't emit activated, hence the refill() by hand, which must come before
            // the cell is looked up.
            m_block->setCurrentIndex(0);
            refill();
            m_grid->setSelectedCell(m_grid->cellOf(symbol.character));
            showCurrent();
        });
    }
    recent->addStretch();

    m_preview->setFixedSize(px(64), px(64));
    m_preview->setAlignment(Qt::AlignCenter);
    m_preview->setFrameShape(QFrame::StyledPanel);
    auto *about = new QHBoxLayout;
    about->addWidget(m_preview);
    about->addWidget(m_name, 1);

    auto *buttons = new QDialogButtonBox(this);
    m_insert = buttons->addButton(tr("&Insert"), QDialogButtonBox::AcceptRole);
    m_insert->setDefault(true);
    // Close ends the dialog, while Insert is connected to insert() alone and so leaves it open for
    // the next symbol.
    connect(buttons->addButton(QDialogButtonBox::Close), &QPushButton::clicked, this, &QDialog::reject);

    auto *column = new QVBoxLayout(this);
    column->addLayout(choice);
    column->addWidget(area);
    column->addWidget(new QLabel(tr("Recently Used Symbols"), this));
    column->addLayout(recent);
    column->addLayout(about);
    column->addWidget(buttons);
    column->setSizeConstraint(QLayout::SetFixedSize);

    connect(m_font, &QFontComboBox::currentFontChanged, this, [this] { refill(); });
    // activated comes only from the user's choice, whereas currentFontChanged also follows
    // setCurrentFont(). So a font set from code refills the grid without counting as meant.
    connect(m_font, QOverload<int>::of(&QComboBox::activated), this, [this] { m_isFontMeant = true; });
    connect(m_block, QOverload<int>::of(&QComboBox::activated), this, [this] { refill(); });
    connect(m_grid, &KGridCtrlEx::cellSelected, this, [this, area](int cell) {
        const QRect rect = m_grid->cellRect(cell);
        // The margin is measured from the centre of the cell, so one cell height keeps the cell
        // and about half a row above and below it in view.
        area->ensureVisible(rect.center().x(), rect.center().y(), 0, rect.height());
        showCurrent();
    });
    connect(m_grid, &KGridCtrlEx::cellDoubleClicked, this, [this] { insert(); });
    connect(m_insert, &QPushButton::clicked, this, [this] { insert(); });
    refill();
    showRecent();
}

// 0 means that there is no character; the blocks start at 0x21, so it can't be mistaken for one.
uint KxSymbolDlg::current() const
{
    return m_grid->selectedCell() < 0 ? 0 : m_grid->character(m_grid->selectedCell());
}

// Starts from the selected character and its font. An object that isn't a symbol selection changes
// nothing here.
void KxSymbolDlg::dialogObjParamChanged()
{
    zbase::tv_stdptr<ISymbolSelection> selection;
    if (!objParam() || FAILED(objParam()->QueryInterface(iidOf<ISymbolSelection>(), reinterpret_cast<void **>(selection.put()))))
        return;
    BSTR font = nullptr;
    int character = 0, flag = 0;
    // Without a named font the mark is cleared, and symbols take the font of the text until the
    // user picks one.
    m_isFontMeant = SUCCEEDED(selection->getCurrent(&font, &character, &flag)) && font && *font;
    if (m_isFontMeant)
        m_font->setCurrentFont(QFont(QString::fromUtf16(font)));
    // The text belongs to the caller and has been copied by now; null is allowed.
    SysFreeString(font);
    // Cells depend on the font, so the grid is filled before the character is looked up. The block
    // stays as chosen, and a character outside it leaves the selection as refill() set it.
    refill();
    if (character > 0 && m_grid->cellOf(uint(character)) >= 0)
        m_grid->setSelectedCell(m_grid->cellOf(uint(character)));
    showCurrent();
}

void KxSymbolDlg::refill()
{
    // "All" comes first in the combo box, so index 0 becomes -1 and index 1 becomes block 0.
    m_grid->setFontAndBlock(m_font->currentFont().family(), m_block->currentIndex() - 1);
    showCurrent();
}

void KxSymbolDlg::showCurrent()
{
    const uint c = current();
    m_insert->setEnabled(c);
    QFont font(m_font->currentFont().family());
    font.setPixelSize(px(40));
    m_preview->setFont(font);
    m_preview->setText(c ? QString::fromUcs4(&c, 1) : QString());
    m_name->setText(c ? tr("Character code: %1").arg(codeOf(c)) : QString());
}

void KxSymbolDlg::showRecent()
{
    const QVector<KSymbol> recent = recentSymbols();
    for (int i = 0; i < m_recent.size(); ++i) {
        // Past the end of the list value() gives an empty symbol, so the remaining buttons go
        // blank and disabled.
        const KSymbol symbol = recent.value(i);
        m_recent[i]->setFont(symbol.font.isEmpty() ? font() : QFont(symbol.font));
        m_recent[i]->setText(symbol.character ? symbol.text() : QString());
        m_recent[i]->setEnabled(symbol.character);
    }
}

void KxSymbolDlg::insert()
{
    const uint c = current();
    zbase::tv_stdptr<ISymbolSelection> selection;
    // A double click gets here without the Insert button, so its disabled state is not enough and
    // the character is checked again.
    if (!c || !objParam() || FAILED(objParam()->QueryInterface(iidOf<ISymbolSelection>(), reinterpret_cast<void **>(selection.put()))))
        return;
    // With no font meant, choosing © passes an empty name and 169, and "|169" is the entry to
    // remember. If that is in the list already, the row of buttons stays as it is.
    const QString family = m_isFontMeant ? TxFonts::withoutVendor(m_font->currentFont().family()) : QString();
    selection->insert(wstr(family), int(c), 1);
    rememberSymbol({ family, c });
    showRecent();
}
