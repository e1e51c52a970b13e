// What the online user interface shows of the data set, menu by menu.
#pragma once

class Console;
class Session;

void PrintOverview(Console& console, Session& session);
