#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "vyn/application/presentation/presentation.h"

class QCheckBox;
class QLabel;
class QLineEdit;
class QListWidget;
struct LinkedFile;

/// Gathers a presentation, its object, with all files that it leads to in a new folder, an archive, or both.
/// With user data it makes an archive only.
class KxPackgeDlg : public KxShellDialog {
    Q_OBJECT
public:
    static constexpr int Id = 32816;
    explicit KxPackgeDlg(QWidget *parent = nullptr);
    int dialogType() const override { return Id; }
    HRESULT dialogUpdate() override;
    void dialogUserdataChanged() override;
    void accept() override;

private:
    bool complain(const QString &text, QLineEdit *where);
    bool isNameFree();
    void addFile(const LinkedFile &file);
    /// What is found depends on where the package is made.
    void showLostMedia();
    void countFiles();
    /// It is there; path: what people may want to open. missing: what could not go along.
    static void tellPackage(const QString &path, bool isArchive, const QStringList &missing);

    zbase::tv_stdptr<KVPresentation> m_presentation;
    QLabel *m_nameLabel;
    QLineEdit *m_name, *m_location;
    QCheckBox *m_archive;
    QLabel *m_filesLabel;
    QListWidget *m_files; ///< first those that the presentation leads to, then lost media
    int m_linked = 0;
    bool m_archiveOnly = false;
};
