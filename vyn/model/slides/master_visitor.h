#pragma once
#include <QHash>
#include <QSet>
#include <QString>
#include <vector>

struct IMaster;
struct IMasterBase;
struct IPresentation;
struct ISlideLayout;

/// The masters of a presentation in their order, each with the layouts that follow it. A snapshot: reset it before use.
class KCoreMasterBaseVisitor {
public:
    class Entry {
    public:
        explicit Entry(IMaster *master)
            : m_master(master)
        {
        }
        IMaster *master() const { return m_master; }
        const std::vector<ISlideLayout *> &layouts() const { return m_layouts; }
        int getLayoutCount() const { return static_cast<int>(m_layouts.size()); }
        ISlideLayout *getLayout(int index) const; ///< null outside the list
        int getLayoutIndex(ISlideLayout *layout) const; ///< -1 when absent
        ISlideLayout *findLayoutByType(int type) const;
        /// The layout that answers to one of another master: by name, else by type, with the same placeholders.
        ISlideLayout *findMatchLayout(ISlideLayout *layout) const;

    private:
        friend class KCoreMasterBaseVisitor;
        IMaster *m_master;
        std::vector<ISlideLayout *> m_layouts;
    };
    using Iterator = std::vector<Entry>::const_iterator;

    explicit KCoreMasterBaseVisitor(IPresentation *presentation) { resetPresentation(presentation); }
    void resetPresentation(IPresentation *presentation);

    Iterator begin() const { return m_entries.begin(); }
    Iterator end() const { return m_entries.end(); }
    Iterator find(IMaster *master) const;

    int getMasterCount() const { return static_cast<int>(m_entries.size()); }
    IMaster *getSlideMaster(int index) const; ///< null outside the list
    int getMasterIndex(IMaster *master) const; ///< 0 when absent
    /// Of the first master when this one is absent.
    const std::vector<ISlideLayout *> &getFollowedLayouts(IMaster *master) const;
    ISlideLayout *getLayout(IMaster *master, int index) const;

    // One list of all: each master, then its layouts.
    std::vector<IMasterBase *> masterBases() const;
    IMasterBase *getMasterBase(int index) const; ///< null outside the list
    int getMasterBaseIndex(IMasterBase *item) const; ///< the length of the list when absent
    int getAllMasterBaseCount() const;

    /// Among the masters, or among the layouts of all masters; -1 when absent.
    static int getIndexInContainer(IMasterBase *item);

private:
    std::vector<Entry> m_entries;
};

/// Those that follow the master, in one go: each question to it goes through the layouts of all masters.
std::vector<ISlideLayout *> layoutsOf(IMaster *master);

/// The names of a master's layouts.
class LayoutNames {
public:
    LayoutNames() = default;
    explicit LayoutNames(IMaster *master);

    bool contains(const QString &name) const { return m_names.contains(name); }
    /// Gives the layout a number before its name when another one has that. From now on its name is taken, too.
    void add(ISlideLayout *layout);

private:
    QSet<QString> m_names;
    QHash<QString, int> m_numbers; ///< the last that a name got: all before it are taken
};

/// Where in the list of all layouts a layout stands that is to be at a position among those of its master; -1 appends.
int changeLayoutApiPosToContainerIndex(IMaster *master, int position);
