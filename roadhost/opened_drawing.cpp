#include "roadhost/opened_drawing.h"

#include "roadhost/commands.h"

OpenedDrawing::OpenedDrawing(const std::string& file) {
    if (!module_) {
        failed("The corridor module does not load", module_.status());
        return;
    }
    const auto status = drawing_.read(file);
    isOpen_ = status == Crvx::eOk;
    if (!isOpen_) failed("The drawing does not open", status);
}
