// Asks for the layout of a diagram: what it is to show on the left, pictures of the layouts, and what one is good for.
#include "core/app/dialog/message_box.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/app/style/draw_help.h"
#include "core/smartart/catalogue.h"
#include "vyn/commands/diagrams/diagrams.h"
#include "vyn/ui/dialogs/diagrams/diagram_sample.h"
#include "vyn/ui/registration.h"

#include <QApplication>
#include <QDialogButtonBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QVBoxLayout>

using namespace drawing::smartart;

namespace {

// Choosing a category refills the pictures through showCategory(), which selects the first
// picture, and that selection makes showLayout() update the preview, the words and the OK button.
// The id of the layout travels in the Qt::UserRole data of the picture, and layoutId() reads it
// from there for the preview as well as for the result.
class KxDiagramLayoutDlg : public KxStyleDialog {
public:
    KxDiagramLayoutDlg(QWidget *parent, const QString &now)
        : KxStyleDialog(parent)
        , m_categories(new QListWidget(this))
        , m_layouts(new QListWidget(this))
        , m_preview(new QLabel(this))
        , m_title(new QLabel(this))
        , m_description(new QLabel(this))
    {
        // A null id stands for a new diagram; otherwise it is the layout that the diagram has now.
        setWindowTitle(now.isNull() ? QCoreApplication::translate("Diagrams", "Choose a Diagram")
                                    : QCoreApplication::translate("Diagrams", "Change Layout"));
        setWndClassName(this, "KxDiagramLayoutDlg");
        // This row has no entry in categories(), so the rows behind it are shifted by one: row 1
        // is categories()[0].
        m_categories->addItem(QCoreApplication::translate("Diagrams", "All"));
        for (const auto &category : categories())
            m_categories->addItem(category.second);
        m_categories->setFixedWidth(px(120));
        m_layouts->setViewMode(QListView::IconMode);
        m_layouts->setMovement(QListView::Static);
        m_layouts->setResizeMode(QListView::Adjust);
        m_layouts->setIconSize({ px(96), px(64) });
        m_layouts->setSpacing(px(6));
        m_layouts->setMinimumSize(px(4 * 118 + 16), px(330)); // four beside the scroll bar
        m_preview->setFixedSize(px(240), px(160));
        m_title->setStyleSheet(QStringLiteral("font-weight: bold"));
        m_description->setWordWrap(true);
        m_description->setFixedWidth(px(240));
        m_description->setAlignment(Qt::AlignTop);

        auto *right = new QVBoxLayout;
        right->addWidget(m_preview);
        right->addWidget(m_title);
        right->addWidget(m_description, 1);
        auto *upper = new QHBoxLayout;
        upper->addWidget(m_categories);
        upper->addWidget(m_layouts, 1);
        upper->addLayout(right);
        m_buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
        auto *all = new QVBoxLayout(this);
        all->addLayout(upper, 1);
        all->addWidget(m_buttons);
        connect(m_buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
        connect(m_buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
        // Connected before the first row is chosen below, since that very signal fills the
        // pictures. The buttons must exist by then too, because showLayout() switches OK on and
        // off.
        connect(m_categories, &QListWidget::currentRowChanged, this, [this](int row) { showCategory(row); });
        connect(m_layouts, &QListWidget::currentRowChanged, this, [this] { showLayout(); });
        connect(m_layouts, &QListWidget::itemDoubleClicked, this, &QDialog::accept);
        m_categories->setCurrentRow(0);
        // All layouts are listed at this point, so the present one can be found whatever its
        // category is. If no id matches, the first picture stays chosen.
        for (int i = 0; i < m_layouts->count(); ++i) {
            if (m_layouts->item(i)->data(Qt::UserRole).toString() == now)
                m_layouts->setCurrentRow(i);
        }
    }
    // Null when no picture is chosen, as in a category without layouts.
    QString layoutId() const
    {
        const QListWidgetItem *item = m_layouts->currentItem();
        return item ? item->data(Qt::UserRole).toString() : QString();
    }

private:
    void showCategory(int row)
    {
        // Row 0 and the -1 of a list without a current row both give an empty category, which lets
        // all layouts through.
        const QString category = row > 0 ? categories()[size_t(row) - 1].first : QString();
        m_layouts->clear();
        for (const CatalogueEntry &entry : layouts()) {
            if (!category.isEmpty() && entry.category != category)
                continue;
            auto *item = new QListWidgetItem(QIcon(diagramSample(entry.definition, m_layouts->iconSize())), QString(), m_layouts);
            item->setToolTip(entry.title);
            // The items have no text of their own, so screen readers get the title from here.
            item->setData(Qt::AccessibleTextRole, entry.title);
            item->setData(Qt::UserRole, entry.id);
        }
        // Does nothing in an empty list; then there is no current item and OK stays off.
        m_layouts->setCurrentRow(0);
    }
    void showLayout()
    {
        // Null when nothing is chosen. OK is then disabled and the right side emptied, so that no
        // words of an earlier layout remain.
        const CatalogueEntry *entry = findEntry(layouts(), layoutId());
        m_buttons->button(QDialogButtonBox::Ok)->setEnabled(entry);
        m_preview->setPixmap(entry ? diagramSample(entry->definition, m_preview->size()) : QPixmap());
        m_title->setText(entry ? entry->title : QString());
        m_description->setText(entry ? entry->description : QString());
    }

    QListWidget *m_categories, *m_layouts;
    QLabel *m_preview, *m_title, *m_description;
    QDialogButtonBox *m_buttons;
};

}

void registerDiagramLayouts()
{
    diagrams::Windows windows;
    // Cancelling gives a null string, so the caller can tell it from the id of a layout.
    windows.askForLayout = [](const QString &now) {
        KxDiagramLayoutDlg dialog(QApplication::activeWindow(), now);
        return runModal(&dialog) == QDialog::Accepted ? dialog.layoutId() : QString();
    };
    diagrams::setWindows(windows);
}
