/*
 * Declares the dialog with its widgets for folder, slides, picture format and width; the
 * presentation is kept in a smart pointer, the widgets in plain ones.
 */
#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "vyn/application/presentation/presentation.h"

class QCheckBox;
class QComboBox;
class QLineEdit;
class QRadioButton;
class QSpinBox;

/// Slides of a presentation, its object, as picture files in a folder.
class KxExportPicturesDlg : public KxShellDialog {
    Q_OBJECT
public:
    // dialogType() returns the same number, so the two have to stay one value.
    static constexpr int Id = 0x7B01;
    explicit KxExportPicturesDlg(QWidget *parent = nullptr);
    int dialogType() const override { return Id; }
    HRESULT dialogUpdate() override;
    void accept() override;

private:
    QVector<int> chosenSlides() const;

    zbase::tv_stdptr<KVPresentation> m_presentation;
    QLineEdit *m_folder;
    QRadioButton *m_all, *m_current, *m_selected;
    QCheckBox *m_hidden;
    QComboBox *m_format;
    QSpinBox *m_width;
};
