// Applications of the product, and what is installed with them.
#pragma once

#include "platform/framework/application.h"
#include "platform/host/rx/object.h"

#include <memory>
#include <string>
#include <string_view>

class RvcAppDbx : public TesAppDbx {
public:
    using TesAppDbx::TesAppDbx;
};

/// Is told when users drag something in the drawing area.
class RvcEdInputContextReactor {
public:
    virtual ~RvcEdInputContextReactor() = default;
    virtual void beginDragSequence() {}
    virtual void endDragSequence() {}
};

/// The host program holds one while the user drags something. It tells the reactors of all modules when a drag begins
/// and when it ends; a scope inside another belongs to that drag.
class DragScope {
public:
    DragScope();
    ~DragScope();
    DragScope(const DragScope&) = delete;
    DragScope& operator=(const DragScope&) = delete;
};

/// Installs what is registered under the application's name, in the order in which it was made.
void announceApplication(std::string_view name);
/// Uninstalls what is registered under the name, in reverse order. Installing and this may both be repeated.
void withdrawApplication(std::string_view name);

/// Something that comes and goes with an application: a static object of its module.
class ApplicationPart {
public:
    explicit ApplicationPart(std::string_view application);
    virtual ~ApplicationPart();
    ApplicationPart(const ApplicationPart&) = delete;
    ApplicationPart& operator=(const ApplicationPart&) = delete;

    const std::string& application() const { return application_; }
    virtual void install() = 0;
    virtual void uninstall() = 0;

private:
    std::string application_;
};

/// Extends a class by a protocol: the extension answers for every object of the extended class.
template <class Protocol, class Extension, class Extended> class RvcProtocolExtensionManagerT : public ApplicationPart {
public:
    using ApplicationPart::ApplicationPart;
    /// Adds the extension, unless one of the classes is missing or the class has one for this protocol already.
    void install() override {
        if (desc<Extended>() && desc<Protocol>())
            desc<Extended>()->addX(desc<Protocol>(), std::make_unique<Extension>());
    }
    void uninstall() override {
        if (desc<Extended>() && desc<Protocol>()) desc<Extended>()->delX(desc<Protocol>());
    }
};
