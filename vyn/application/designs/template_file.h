#pragma once
#include <QString>

#include <memory>

class TemporaryFolder;

/// The file that a template's address means: one on a server is fetched, a link on the desktop followed. People may wait for
/// it, so it is made before the change that it is for. What can't be had keeps its address, which no file has.
class TemplateFile {
public:
    explicit TemplateFile(const QString &address);
    ~TemplateFile();
    TemplateFile(const TemplateFile &) = delete;
    TemplateFile &operator=(const TemplateFile &) = delete;

    const QString &path() const { return m_path; }

private:
    QString m_path;
    std::unique_ptr<TemporaryFolder> m_fetched;
};
