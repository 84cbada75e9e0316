// Protocols through which the host and the base library ask a class about its objects: modules add an extension to
// their classes. Nobody asks anything yet; operations come with their first caller.
#pragma once

#include "platform/host/rx/object.h"

/// Which properties a panel shows.
class CxDbPropertyFilterCustomizationPE : public CxRxObject {};
class CxDbPropertyFilterCustomizationPERvc : public CxDbPropertyFilterCustomizationPE {};

/// What the base library does with objects that it does not know.
class RvcBaseProtocols : public CxRxObject {};
class RvcBaseProtocolsCxRxObject : public RvcBaseProtocols {};
class RvcBaseProtocolsRvcDbLabeling : public RvcBaseProtocolsCxRxObject {};
