#pragma once
#include <iosfwd>
#include <map>
#include <string>
#include <vector>

namespace zdc {

/// A call to another process of the suite: its method, then arguments by place and by name. Texts are UTF-8.
struct ZdcIpcArg {
    std::string method;
    std::vector<std::string> argList;
    std::map<std::string, std::string> argMap;

    /// In the binary protocol of Thrift, which the other side speaks.
    std::string write() const;
    /// False when a field is missing or the bytes end too early. Fields that nobody knows are passed over.
    bool read(const std::string &bytes);
    void printTo(std::ostream &out) const;
};

}
