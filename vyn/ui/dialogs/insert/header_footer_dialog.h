/*
 * Declares a dialog with one tab for slides and one for notes and handouts, which remembers from
 * reading until applying whose settings the tabs were filled from.
 */
#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "vyn/commands/insert/insert.h"

class KHeaderFooterPage;
class QCheckBox;
class QPushButton;
class QTabWidget;

/// What slides, notes and handouts show besides their contents.
class KxHeaderFooterDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxHeaderFooterDlg(QWidget *parent = nullptr);
    int dialogType() const override { return HeaderFooterDialog; }
    void dialogUserdataChanged() override;

private:
    // Null as long as there is no user data; the cast relies on the opener passing
    // HeaderFooterPages.
    const HeaderFooterPages *pages() const { return static_cast<HeaderFooterPages *>(userData()); }
    IPresentation *presentation() const;
    void apply();
    void applyToAll();
    void tellWhatIsMissing(const KHeaderFooterPage *tab, std::vector<ISlideBase *> pages);
    void updateButtons();

    QTabWidget *m_tabs;
    KHeaderFooterPage *m_slide, *m_notes;
    QPushButton *m_apply, *m_all;
    QCheckBox *m_notOnTitle;
    ISlideBase *m_readSlide = nullptr, *m_readNotes = nullptr; ///< whose words the tabs show
};
