#pragma once
// Bullets and numbers to choose from. One class for both: the core command that it is bound to tells which it is.
#include "core/app/gallery/gallery_command.h"

class KxVynBulletsNumberingGalleryModel : public KGalleryAbstractModel {
public:
    KxVynBulletsNumberingGalleryModel(bool numbers, QObject *parent);
    bool isNumbering() const { return m_numbers; }
    bool prepareItems() override;
    /// Marks the entry with this sign; -1: the empty one, others that are not offered: none.
    void markSign(int sign);

private:
    bool m_numbers;
};

class KxVynBulletsNumberingGalleryCommand : public KxGalleryCommand {
    Q_OBJECT
public:
    using KxGalleryCommand::KxGalleryCommand;
    HRESULT Get(const GUID *group, ULONG code, void *in, void *out) override;
    void zavUpdate(IActionTarget *target) override;
    /// The face takes bullets away, or puts the last ones there.
    void onTriggered() override;
    QWidget *createExtendedWidget(QWidget *parent) override;

protected:
    void onIndexClicked(int index) override;

private:
    KxVynBulletsNumberingGalleryModel *model();
    int m_chosen = -1; ///< entry that runs, -1 for the usual sign
    bool m_on = false;
};
