// What the module is called, and what it says.
#pragma once

#include "platform/common/status.h"
#include "platform/framework/resource_texts.h"

#include <cstdint>
#include <string>

struct Guid;

// ---- Texts that several rooms use
inline constexpr ResourceText corridorSection{1352}, noTarget{1296}, nothing{1418};
inline constexpr ResourceText regionNumber{1307};       // "Region (%d)"
inline constexpr ResourceText applyingAssemblies{1411}; // while it goes on

/// The name of the module's texts and of its entries in registers: "RvcRoadway130".
std::string roadwayAppName();
std::string roadwayAppShortName();

/// What a failed subassembly run says to the user, by its result code from 0x80040000 to 0x8004FFFF; empty for other
/// codes, and when there is no such text.
std::string getRoadwayErrorMessage(uint32_t code);
/// Gives the id under which automation knows a class: one of the module's texts. eClassIdRefused when that is none.
Crvx::ErrorStatus automationClassId(const ResourceText& text, Guid& id);
