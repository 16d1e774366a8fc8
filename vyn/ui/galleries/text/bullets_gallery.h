#pragma once
// Bullets and numbers to choose from. One class for both: the core command that it is bound to tells which it is.
#include "core/app/gallery/gallery_command.h"

struct TxListFormat;

class KxVynBulletsNumberingGalleryModel : public KGalleryAbstractModel {
public:
    KxVynBulletsNumberingGalleryModel(bool numbers, QObject *parent);
    bool prepareItems() override;
    /// Marks the entry that the selection has. The samples get its colour and begin with its number.
    void showAs(const TxListFormat &list);
    /// Invalid: that of the text.
    const QColor &color() const { return m_color; }
    int first() const { return m_first; }

private:
    bool m_numbers;
    QColor m_color;
    int m_first = 1;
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
