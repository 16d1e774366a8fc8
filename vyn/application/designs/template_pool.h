#pragma once
// The files that designs come from: those of the program, the user's, and the last used.
#include "core/base/types.h"

#include <QString>

#include <memory>
#include <vector>

class KPresentation;
class KVPresentation;
class OpenFreePresentationFileHelper;
struct IMaster;

class KVDesignTemplate {
public:
    explicit KVDesignTemplate(const QString &path);
    ~KVDesignTemplate();

    const QString &path() const { return m_path; }
    /// For people.
    QString name() const;
    /// Read when asked for, kept until release(): some milliseconds, so never in a step or while painting. Null:
    /// unreadable, or it wants a password.
    IMaster *design();
    void release();

private:
    const QString m_path;
    std::unique_ptr<OpenFreePresentationFileHelper> m_read;
    IMaster *m_design = nullptr;
    bool m_isUnreadable = false;
};

/// One for the program, as its templates live as long as it.
class KVDesignTemplatePool {
public:
    /// Together with a position they name a design: position << 16 | category. So commands and galleries speak of them.
    enum Category { UsedHere = 0, Recent = 1, Available = 2 };
    static constexpr int MostRecent = 4;

    static KVDesignTemplatePool &instance();

    /// Those of the template folders as they are now, by name.
    std::vector<KVDesignTemplate *> available();
    /// The last used first; files that have gone are left out.
    std::vector<KVDesignTemplate *> recent();
    /// The known one, if there is.
    KVDesignTemplate *AddTemplate(const QString &path);
    void AddRecent(const KVDesignTemplate *used);

    /// The file behind the number of a design; null for one that the presentation has itself, and for none.
    KVDesignTemplate *templateAt(int number);

private:
    std::vector<std::unique_ptr<KVDesignTemplate>> m_known;
};

/// A file to take designs from, and the design that its first slide shows, else its first. receiver: on whose behalf the
/// user is asked for a password; null: nobody is asked.
HRESULT readDesigns(OpenFreePresentationFileHelper &file, KVPresentation *receiver, const QString &path, IMaster **shown);
/// The same for a file that was read already.
HRESULT takeDesigns(OpenFreePresentationFileHelper &file, IMaster **shown);
/// A template file with this design alone; one in the user's folder of templates is offered from then on.
HRESULT saveDesign(IMaster *design, const QString &path);
/// A design by its number; null: there is none, or its file can't be read.
IMaster *getOrLoadGalleryDesign(KPresentation *presentation, int number);
