#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/animation/presets/text_units.h"
#include "vyn/ui/panes/animation/effect_rows.h"

#include <functional>
#include <map>

class KComboBox;
class KDoubleSpinBoxBase;
class QCheckBox;
class QFormLayout;
class QLabel;
class QRadioButton;

/// Everything that can be set of the selected effects. What they don't have in common is empty, and stays as it is
/// unless somebody sets it.
class KxVynAnimationOptionsDlg : public KxStyleDialog {
    Q_OBJECT
public:
    enum Page { Effects, Timing, Text };

    explicit KxVynAnimationOptionsDlg(QWidget *parent);
    void setPage(int page);
    /// Changes all selected effects in one undo step. Stays open when a value can't be used.
    void accept() override;

private:
    using Write = std::function<void(KEzuEffect &)>;
    /// In the order in which they are carried out.
    enum Setting { Variant, Option, SecondColor, PathLock, Growing, Style, SmoothStart, SmoothEnd, TurnsBack, After, Start, Delay, Speed, Repeats, Letters };

    void reportUsage() const;
    void buildEffects(QWidget *page);
    void initSettingsGroup(QFormLayout *form);
    void addColor(QFormLayout *form, const QString &label, Setting setting, int which);
    void buildFontStyle(QFormLayout *form);
    void buildAmount(QFormLayout *form, EffectCatalogueEntry::Option option);
    void initColorStyle(QFormLayout *form);
    void buildPace(QFormLayout *form);
    void setPace(Pace pace);
    void initTextUnit(QFormLayout *form);
    TextDelay usualDelay(bool lasts) const;
    void nameTextDelay();
    void setTextUnitDelay(const TextDelay &delay);
    void initSoundList(QFormLayout *form);
    void initAfterAnimation(QFormLayout *form);
    void initTiming(QWidget *page);
    void initTriggers(QWidget *page);
    void initTextGroup(QWidget *page);
    QCheckBox *check(const QString &text, int isOn, Setting setting, std::function<void(KEzuEffect &, bool)> write);

    bool isMovedByOthers(int id) const;
    bool readSpeed();
    bool readRepeats();
    bool refuse(KComboBox *box);
    template <class T, class Get> T common(T none, Get &&get) const;

    const std::vector<int> m_ids;
    KEzuOperation m_timing;
    const EffectCatalogueEntry *m_preset; ///< null when the effects differ
    std::map<Setting, Write> m_writes;
    std::shared_ptr<KEzuSoundEffect> m_chosenSound; ///< null: as it was
    bool m_keepsMute = false; ///< some of them are heard, and some aren't
    std::vector<unsigned> m_triggers; ///< ids of shapes

    QTabWidget *m_pages;
    KComboBox *m_speed = nullptr, *m_repeats = nullptr, *m_trigger = nullptr, *m_build = nullptr, *m_letterUnit = nullptr, *m_style = nullptr;
    QLabel *m_speedLabel = nullptr;
    QCheckBox *m_smooth[3] = {}; ///< start, end, back again; null when the effects can't
    bool m_delayIsTime = false;
    KDoubleSpinBoxBase *m_letterDelay = nullptr;
    QLabel *m_delayLabel = nullptr;
    QRadioButton *m_inSequence = nullptr, *m_onClickOf = nullptr;
    bool m_speedEdited = false, m_repeatsEdited = false, m_triggerEdited = false, m_buildEdited = false;
};

/// Of the effects that are selected.
void showEffectOptions(QWidget *parent, int page);
