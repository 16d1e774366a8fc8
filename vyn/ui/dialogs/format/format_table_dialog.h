#pragma once
#include "vyn/ui/dialogs/format/border_picker.h"
#include "vyn/ui/dialogs/format/format_dialogs.h"

class BorderSampleItem;
class KColorCombobox;
class KGalleryComboBox;
class QAbstractButton;
class QListWidget;

/// Borders, fill and text boxes of the selected cells. The user data may name the first page: "setCurrentWidget(fill)" or
/// "setCurrentWidget(textBox)".
class KxFormatTableDlg : public KxFormatDlg {
    Q_OBJECT
public:
    explicit KxFormatTableDlg(QWidget *parent = nullptr);
    int dialogType() const override;
    void dialogUserdataChanged() override;

private:
    void showFormats() override;
    void writeFormats() override;
    QWidget *bordersPage();
    void penChanged(const std::function<void(drawing::Outline &)> &change);

    FormatGroupsHost *m_groups;
    QTabWidget *m_pages;
    KParaBorderPickCtrl *m_preview;
    QListWidget *m_styles;
    KColorCombobox *m_color;
    KGalleryComboBox *m_width;
    QVector<BorderSampleItem *> m_widths;
    std::array<QAbstractButton *, BorderCount> m_buttons {};
    std::array<bool, BorderCount> m_changed {};
};
