// What the module is called, and what it says.
#pragma once

#include "platform/common/status.h"

#include <cstdint>
#include <string>

struct Guid;

/// The text with this number in texts/RvcRoadway130.json.
std::string roadwayText(int32_t number);

/// The name of the module's texts and of its entries in registers: "RvcRoadway130".
std::string roadwayAppName();
std::string roadwayAppShortName();

/// What a failed subassembly run says to the user, by its result code from 0x80040000 to 0x8004FFFF; empty for other
/// codes, and when there is no such text.
std::string getRoadwayErrorMessage(uint32_t code);
/// Gives the id under which automation knows a class: one of the module's texts. eClassIdRefused when that is none.
Crvx::ErrorStatus automationClassId(int32_t text, Guid& id);
