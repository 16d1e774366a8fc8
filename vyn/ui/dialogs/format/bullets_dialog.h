#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "core/app/gallery/colors.h"
#include "core/app/widgets/grid.h"
#include "core/text/list_format.h"
#include "vyn/ui/galleries/text/list_samples.h"

class BulletsNumbSpinBox;
class KColorCombobox;
class QPushButton;
class SpSpinBox;

/// Samples of lists, behind one for none.
class BulletNumberGridWidget : public KGridCtrlEx {
    Q_OBJECT
public:
    BulletNumberGridWidget(const QVector<ListSample> &samples, bool isNumbers, QWidget *parent);
    void setSamples(const QVector<ListSample> &samples);
    /// False: no cell had it, so the last one shows it now.
    bool selectSample(const ListSample &sample);
    /// Null when none or nothing is selected.
    const ListSample *selectedSample() const;
    QString cellName(int cell) const override;

public Q_SLOTS:
    void setHeaderNumbBeg(int first);
    void setColor(const QColor &color);

protected:
    void paintCellContent(QPainter *painter, const QRect &rect, int cell) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    QVector<ListSample> m_samples;
    QColor m_color;
    int m_first = 1;
    const bool m_numbers;
};

/// What stands before paragraphs: a sign, a picture or numbers, with size and colour. The object answers IKTextRange;
/// without one the selected text is meant. User data: the kind of list whose page is in front.
class KxBulletsNumberingDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxBulletsNumberingDlg(QWidget *parent = nullptr);
    int dialogType() const override;
    HRESULT dialogUpdate() override;
    void accept() override;

private:
    struct Page {
        BulletNumberGridWidget *grid;
        SpSpinBox *size;
        KColorCombobox *color;
    };
    Page makePage(const QVector<ListSample> &samples, bool isNumbers, const QString &title);
    const Page &page() const { return m_pages[m_tabs->currentIndex()]; }
    void cellChosen(int cell);
    void showColor(const drawing::TextBulletColor &color);
    void setColor(const drawing::TextBulletColor &color);
    void setPict();
    void customize();
    void reset();

    QTabWidget *m_tabs;
    Page m_pages[2];
    BulletsNumbSpinBox *m_first;
    QPushButton *m_reset;
    TxListFormat m_shown; ///< what the text has
    std::optional<drawing::TextBulletColor> m_color; ///< once people chose one
};
