// The records and callbacks that callers of the engine pass in and receive. Inside the engine, include those
// of one area.
#pragma once

#include "public/records/annotations.h"
#include "public/records/colors.h"
#include "public/records/common.h"
#include "public/records/conformance.h"
#include "public/records/files.h"
#include "public/records/fonts.h"
#include "public/records/forms.h"
#include "public/records/images.h"
#include "public/records/import.h"
#include "public/records/interpreter.h"
#include "public/records/metadata.h"
#include "public/records/metafile.h"
#include "public/records/navigation.h"
#include "public/records/protection.h"
