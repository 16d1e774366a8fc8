/*
 * Shows the lines, fill and text settings of the selected table cells on three tabs and writes
 * back what was changed. The style, color and width controls alter only the pen held by the
 * preview; a click on the diagram or a button then applies or removes a border there. The preview
 * reports each touched border, which sets its flag in m_changed, and writeFormats passes just the
 * flagged ones to the cells. The Fill and Text Box tabs come from m_groups, which finds its cells
 * through the callback given in the constructor. Both ways look the selection up afresh instead of
 * keeping a table pointer.
 */
#include "vyn/ui/dialogs/format/format_table_dialog.h"

#include "core/app/application/application.h"
#include "core/app/gallery/color_combo.h"
#include "core/app/style/style.h"
#include "core/base/units.h"
#include "core/layer/application.h"
#include "core/layer/format_guard.h"
#include "vyn/commands/design/format_dialogs.h"
#include "vyn/commands/tables/tables.h"
#include "vyn/tables/interaction/table_control.h"
#include "vyn/tables/model/cell_formats.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/ui/galleries/tables/border_samples.h"

#include <QGridLayout>
#include <QLabel>
#include <QListWidget>
#include <QPainter>
#include <QStyledItemDelegate>
#include <QToolButton>

using objtable::TableGraphic;
using oldapi::VyBorderType;

namespace {

// Indexed by ParaBordersIndex: entry i gives the line type read and written for border i of the
// preview, so the order here must follow that enumeration. The preview fills rows 1 to 3 from
// column 1 on, which leaves column 0 and row 4 for the buttons.
constexpr struct {
    VyBorderType type;
    const char *icon, *name;
    int row, column; ///< of the button beside the preview
} kBorders[BorderCount] = {
    { oldapi::vyBorderDiagonalDown, "DiagonalDownBorders", QT_TRANSLATE_NOOP("KxFormatTableDlg", "Diagonal down border"), 4, 4 },
    { oldapi::vyBorderDiagonalUp, "DiagonalUpBorders", QT_TRANSLATE_NOOP("KxFormatTableDlg", "Diagonal up border"), 4, 0 },
    { oldapi::vyBorderLeft, "LeftBorders", QT_TRANSLATE_NOOP("KxFormatTableDlg", "Left border"), 4, 1 },
    { oldapi::vyBorderTop, "TopBorders", QT_TRANSLATE_NOOP("KxFormatTableDlg", "Top border"), 1, 0 },
    { oldapi::vyBorderBottom, "BottomBorders", QT_TRANSLATE_NOOP("KxFormatTableDlg", "Bottom border"), 3, 0 },
    { oldapi::vyBorderRight, "RightBorders", QT_TRANSLATE_NOOP("KxFormatTableDlg", "Right border"), 4, 3 },
    { oldapi::vyBorderInsideVertical, "InsideVerticalBorders", QT_TRANSLATE_NOOP("KxFormatTableDlg", "Inside vertical border"), 4, 2 },
    { oldapi::vyBorderInsideHorizontal, "InsideHorizontalBorders", QT_TRANSLATE_NOOP("KxFormatTableDlg", "Inside horizontal border"), 2, 0 },
};

/// Rows of the list of dashes.
class LineStyleItemDelegate : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;
    // The height must agree with the 22 used in bordersPage to work out the height of the list.
    QSize sizeHint(const QStyleOptionViewItem &, const QModelIndex &) const override { return { px(120), px(22) }; }
    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        // The base class goes first, as it paints the background of a selected row, which would
        // otherwise cover the sample.
        QStyledItemDelegate::paint(painter, option, index);
        const QRect &box = option.rect;
        // The row number is the index of the dash, so the list needs exactly one row for each
        // entry of kBorderDashes, in the same order.
        drawLineStyleSample(painter, { box.left() + px(6), box.center().y() }, { box.right() - px(6), box.center().y() },
            kBorderDashes[size_t(index.row())], 2.25, option.palette.color(QPalette::Text));
    }
};

// The range has a meaning only while table is set, so test the object before using either.
struct Cells {
    TableGraphic *table = nullptr;
    KObjTableCellRange range;
    explicit operator bool() const { return table; }
};

// Without an active table control the result is empty and tests as false, which callers take as
// nothing to read or write.
Cells selectedCells()
{
    objtable::VynObjTableControl *control = tables::active();
    return control ? Cells { control->table(), tables::cells(control) } : Cells();
}

}

KxFormatTableDlg::KxFormatTableDlg(QWidget *parent)
    : KxFormatDlg(tr("Format Table"), "KxFormatTableDlg", parent)
    , m_groups(new FormatGroupsHost(this, FormatTable, [](bool) {
        // Runs whenever the host needs the formats, so it follows the current selection; null
        // stands for no cells.
        const Cells cells = selectedCells();
        return cells ? cellFormats(cells.table, cells.range) : nullptr;
    }))
    , m_pages(new QTabWidget(this))
{
    // dialogUserdataChanged picks tabs by number, so Fill has to stay at 1 and Text Box at 2.
    m_pages->addTab(bordersPage(), tr("Borders"));
    m_pages->addTab(m_groups->page(FormatContent::Fill, m_pages), tr("Fill"));
    m_pages->addTab(m_groups->page(FormatContent::TextBox, m_pages), tr("Text Box"));
    registerPageControl(m_pages);
    setContents(m_pages);
}

int KxFormatTableDlg::dialogType() const
{
    return FormatTableDialog;
}

// ------------------------------------------------------------------------------------------------------------- borders

QWidget *KxFormatTableDlg::bordersPage()
{
    auto *page = new QWidget(m_pages);
    m_preview = new KParaBorderPickCtrl(page);
    m_styles = new QListWidget(page);
    m_styles->setItemDelegate(new LineStyleItemDelegate(m_styles));
    // The items stay without text because the delegate draws each one from its row number.
    for (size_t i = 0; i < kBorderDashes.size(); ++i)
        m_styles->addItem(QString());
    // Leaves room for five rows and the frame; further dashes are reached by scrolling.
    m_styles->setFixedHeight(px(22) * 5 + 2 * m_styles->frameWidth());
    m_color = new KColorCombobox(page);
    m_color->init(KxColorRectDraw::instance(), false, false);
    m_color->getAutoColor()->setVisible(false);
    m_color->getFillEffect()->setVisible(false);
    m_width = new KGalleryComboBox(page);
    auto *widths = new KGalleryAbstractModel(nullptr, m_width);
    widths->setColumns(1);
    // The items are kept in m_widths as well, so that penChanged can restyle them when the dash or
    // color changes.
    m_widths = addBorderWidths(widths);
    for (BorderSampleItem *item : m_widths)
        widths->addElement(item);
    widths->setDirty(false);
    m_width->setModel(widths);

    auto *left = new QVBoxLayout;
    const auto add = [&](const QString &text, QWidget *control) {
        auto *label = new QLabel(text, page);
        label->setBuddy(control);
        left->addWidget(label);
        left->addWidget(control);
    };
    add(tr("&Style:"), m_styles);
    add(tr("&Color:"), m_color);
    add(tr("&Width:"), m_width);
    left->addStretch();

    auto *right = new QGridLayout;
    auto *hint = new QLabel(tr("Click on diagram below or use buttons to apply borders"), page);
    hint->setWordWrap(true);
    right->addWidget(hint, 0, 0, 1, 5);
    right->addWidget(m_preview, 1, 1, 3, 4);
    for (int i = 0; i < BorderCount; ++i) {
        const auto index = ParaBordersIndex(i);
        auto *button = new QToolButton(page);
        button->setCheckable(true);
        button->setIcon(KApplication::loadIcon(QLatin1String(kBorders[i].icon)));
        button->setToolTip(tr(kBorders[i].name));
        right->addWidget(button, kBorders[i].row, kBorders[i].column, Qt::AlignCenter);
        m_buttons[size_t(i)] = button;
        // The signal is clicked and not toggled, so setChecked calls made by the code do not come
        // back here as a choice of the user.
        connect(button, &QToolButton::clicked, this, [this, index] {
            m_preview->setBorderPicked(index, !m_preview->isBorderPicked(index));
            // The button has already flipped itself by the time of the click; this puts it back in
            // line with what the preview really holds.
            m_buttons[index]->setChecked(m_preview->isBorderPicked(index));
        });
    }
    right->setRowStretch(5, 1);
    // The opposite direction: picking a border in the diagram updates its button.
    connect(m_preview, &KParaBorderPickCtrl::borderPickedChanged, this,
        [this](ParaBordersIndex index, bool picked) { m_buttons[index]->setChecked(picked); });
    connect(m_preview, &KParaBorderPickCtrl::borderStateChanged, this, [this](ParaBordersIndex index) { m_changed[index] = true; });

    auto *row = new QHBoxLayout(page);
    row->addLayout(left);
    row->addSpacing(px(12));
    row->addLayout(right, 1);

    // Row -1, sent when no row is current, counts as the first dash.
    connect(m_styles, &QListWidget::currentRowChanged, this, [this](int dash) {
        penChanged([=](drawing::Outline &pen) { pen.setDashType(kBorderDashes[size_t(qMax(0, dash))]); });
    });
    connect(m_styles, &QListWidget::itemDoubleClicked, this, &QDialog::accept);
    connect(m_color, &KColorCombobox::currentColorChanged, this, [this](const KThemeColorItem &color) {
        penChanged([&](drawing::Outline &pen) { pen.setFill(drawing::Fill(color)); });
    });
    // The index selects an entry of kBorderPoints, whose points are turned into EMU for the
    // outline; -1 means no choice and leaves the pen alone.
    connect(m_width, &KGalleryComboBox::currentIndexChanged, this, [this](int width) {
        if (width >= 0)
            penChanged([=](drawing::Outline &pen) { pen.setWidth(kBorderPoints[size_t(width)] * EmuPerPoint); });
    });
    return page;
}

// Works on a copy of the preview's pen, so a new color, for example, keeps the dash and width
// chosen before.
void KxFormatTableDlg::penChanged(const std::function<void(drawing::Outline &)> &change)
{
    drawing::Outline pen = m_preview->pen();
    change(pen);
    m_preview->setPen(pen);
    // The width samples take over the dash and color but keep their own widths, as these are what
    // the user chooses between.
    for (BorderSampleItem *item : m_widths) {
        item->setDash(pen.dashType());
        item->setColor(KThemeColorItem(pen.fill().color()).toQColor());
    }
    m_width->update();
}

void KxFormatTableDlg::showFormats()
{
    // A position in the width list, not a number of points.
    constexpr int OnePoint = 3;
    // The controls are reset before the borders are read, so that their change signals have
    // reached the preview's pen by the time it stands in for lines that differ.
    m_color->setCurrentColor(QColor(Qt::black), true);
    m_styles->setCurrentRow(0);
    m_width->setCurrentIndex(OnePoint);

    const Cells cells = selectedCells();
    // The last argument selects the direction: false asks for a vertical line between the cells,
    // true for a horizontal one. Where there is none, the button is hidden and the border is not
    // read.
    const bool vertical = cells && hasInnerLine(cells.table, cells.range, false),
               horizontal = cells && hasInnerLine(cells.table, cells.range, true);
    m_preview->setInner(vertical, horizontal);
    m_buttons[InnerVertical]->setVisible(vertical);
    m_buttons[InnerHorizontal]->setVisible(horizontal);
    // Whatever was touched before refers to the old contents; a flag left over would write a
    // border nobody chose.
    m_changed = {};
    for (int i = 0; i < BorderCount; ++i) {
        // If two cells have different left lines, the result is mixed: the border gets the
        // preview's pen and counts as picked, yet its flag stays false until it is touched, so
        // both lines survive OK. A common line without fill counts as not picked.
        Common<drawing::Outline> line;
        // To a single cell its neighbours' lines would count as those inside.
        if (cells && (i != InnerVertical || vertical) && (i != InnerHorizontal || horizontal))
            commonOf(*cellLines(cells.table, cells.range, kBorders[i].type), FormatReach::Members, &line,
                [](FormatItem &item) { return item.line(); });
        // Lines that differ are shown in the pen, and stay as they are until somebody touches them.
        KParaBorderPickCtrl::Border border { line.mixed ? m_preview->pen() : line.value,
            line.mixed || (line.count && line.value.fill().type() != drawing::FillNone), line.mixed };
        m_preview->setBorder(ParaBordersIndex(i), border);
        m_buttons[size_t(i)]->setChecked(border.isPicked);
    }
    // The other two tabs are not filled here; the host passes the request on to them.
    Q_EMIT m_groups->updateDataRequest();
}

void KxFormatTableDlg::writeFormats()
{
    const Cells cells = selectedCells();
    changeInStep(KxApplication::coreApplication(), tr("Borders and Fill"), [&] {
        // The test for cells sits in the loop condition, so without a table the step runs but
        // changes nothing.
        for (int i = 0; cells && i < BorderCount; ++i) {
            const KParaBorderPickCtrl::Border &border = m_preview->border(ParaBordersIndex(i));
            // An untouched border is skipped even if it is shown as picked. A touched one either
            // gets its whole pen or, when no longer picked, has its line hidden.
            if (m_changed[size_t(i)])
                changeAll(*cellLines(cells.table, cells.range, kBorders[i].type), FormatReach::Members,
                    [&](FormatItem &item) { return border.isPicked ? item.setLine(border.pen) : item.showLine(false); });
        }
    });
}

void KxFormatTableDlg::dialogUserdataChanged()
{
    // The user data must be null or a zero-terminated string. qstrcmp accepts null, so null or any
    // other text keeps the current tab.
    const auto *page = static_cast<const char *>(userData());
    if (!qstrcmp(page, "setCurrentWidget(fill)"))
        m_pages->setCurrentIndex(1);
    else if (!qstrcmp(page, "setCurrentWidget(textBox)"))
        m_pages->setCurrentIndex(2);
}
