// What the land and surface libraries learn from the module, see LandHooks.
#pragma once

void answerLandLibrary();
void stopAnsweringLandLibrary();
