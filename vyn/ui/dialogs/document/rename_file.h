#pragma once
#include "vyn/ui/dialogs/slides/rename_dialogs.h"

/// Another name for the file of an open presentation, its object.
class KxRenameFileDlg : public KxRenameDlgBase {
    Q_OBJECT
public:
    static constexpr int Id = 32862;
    explicit KxRenameFileDlg(QWidget *parent = nullptr)
        : KxRenameDlgBase(parent, "KxRenameFileDlg")
    {
    }
    int dialogType() const override { return Id; }

private:
    QString currentName() const override;
    HRESULT rename(const QString &name) override;
    QString refusal(HRESULT why, const QString &name) const override;
};
