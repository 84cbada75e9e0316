// Looking for styles that are gone while a drawing is audited.
#pragma once

#include "platform/framework/entity.h"
#include "platform/framework/reference_audit.h"
#include "platform/styles/style.h"

/// Checks the style that an entity is drawn in. In place of one that is missing it gets the default one of the class.
void checkStyle(ReferenceAudit& audit, TesDbEntity& entity, CxDbObjectId& style, const StyleClass& ofClass);
