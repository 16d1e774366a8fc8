#pragma once
#include "core/base/com_object.h"
#include "core/base/ptr.h"
#include "core/text/text_format.h"

#include <QColor>

struct IKActionSettingImpl;
struct IKHyperlink;

/// The format of characters on slides, which may lead somewhere or do something when they are clicked.
class KVynTextFont : public KTextFontBase {
public:
    HRESULT Clone(KTextFontBase **out) override;
    bool GetHlinkClr(QColor *color) override;
    bool GetFolHlinkClr(QColor *color) override;
    bool GetHlinkUnderline(int &on) override;
    bool HasTextAction() override;
    bool TextActionTriggered() override;
    /// Where a click leads; null when it leads nowhere.
    zbase::tv_stdptr<IKHyperlink> link();

protected:
    void copyTo(KTextFontBase *copy) const;

private:
    zbase::tv_stdptr<IKActionSettingImpl> action(int kind);
};

HRESULT createVynTextFont(zav::KPropertyBag *bag, const QList<zav::KStyle *> &styles, IKFontTable *table,
    drawing::IThemeAgent *theme, uint32_t language, KTextFontBase **out);

/// How notes look below a slide, whatever their formats say: as part of the window.
struct NotesTextLook {
    int fontSize = 12; ///< points
    int lineSpacing = 18;
    QColor color; ///< invalid: as the window's text
    int leftGap = 10, topGap = 6; ///< pixels

    /// Windows lie above the models and say it here.
    static NotesTextLook &current();
};

class KVynNotespageTextFont : public KVynTextFont {
public:
    HRESULT Clone(KTextFontBase **out) override;
    ZVALUE GetPropA(uint32_t id, int *inherited) override;
    ZVALUE GetProp2(uint32_t id, int *inherited, int *isDefault) override;

private:
    bool fixedProp(uint32_t id, ZVALUE &value);
};

class KVynNotespageTextPara : public KTextParaBase {
public:
    ZVALUE GetPropA(uint32_t id, int *inherited, int *isDefault) override;
};
