// What the user interface offers to the libraries below it.
#pragma once

#include "platform/host/rx/services.h"

#include <functional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

class CxDbDatabase;
class TesObjectReference;

/// The numbers by which the host program says what it does to a drawing as a whole.
namespace DrawingOperation {
constexpr int none = 0;
/// Whether all that lies in the drawing is moved, turned, mirrored or scaled together.
constexpr bool isTransform(int operation) {
    return operation == 30 || operation == 31 || operation == 34 || operation == 35;
}
} // namespace DrawingOperation

/// Says what is done to a drawing as a whole as long as this lives; then the operation before goes on.
class OperationScope {
public:
    OperationScope(const CxDbDatabase& drawing, int operation);
    ~OperationScope();
    OperationScope(const OperationScope&) = delete;
    OperationScope& operator=(const OperationScope&) = delete;

private:
    const CxDbDatabase& drawing_;
    int before_;
};

/// The functions of the user interface, unset while none is loaded. service<RvcBaseServices>() is there from the start.
class RvcBaseServices : public CxRxService {
public:
    /// What the host program is doing to a drawing as a whole; null means the working one.
    static int operation(const CxDbDatabase* drawing);

    /// Shows the dialog with its texts by name; 1: confirmed.
    std::function<int(std::string_view dialog, const std::vector<std::pair<std::string, std::string>>& texts)>
        taskDialog;
    std::function<void(std::string_view file, std::string_view topic, int command)> help;
    std::function<std::string(const TesObjectReference&)> polylineName;
};
