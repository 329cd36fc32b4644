// The texts of all errors, by number. "%s: " with the operation's name comes in front of each; further
// placeholders take the values that the reporting operation passes.
#pragma once

#include <array>
#include <cstdint>

namespace Vidudi {

// Maps error numbers to printf-style format strings through two constant tables, each paired with
// the number of its first entry. A text is found by subtracting that first number from the error
// number and using the result as the index, so an entry's position is the only thing that ties it
// to its number. The general table covers 100 to 424 and the driver table 1100 to 1133; the
// numbers between them belong to neither. Whoever formats a text must pick the table by range,
// check for an empty slot, and pass arguments that match the placeholders.
inline constexpr uint32_t kFirstMessage = 100;
// The size is last number - first number + 1, here 424 - 100 + 1 = 325. Append new texts at the
// end and raise the size; inserting or removing a line shifts all later numbers, so an unused
// number keeps its place as nullptr, as 215 does, and must be caught before formatting. Too many
// entries fail to compile, but too few silently leave null pointers at the end. A lost comma joins
// two literals into one entry, which is intended only for 201. Arguments after the operation's
// name must match in type and order: 400 takes a string, then an int.
inline constexpr std::array<const char*, 325> kMessages = {
    "%s: No open page!",                                                                     // 100
    "%s: No active font!",                                                                   // 101
    "%s: No open pdf file -> You must first call CreateNewPDF()!",                           // 102
    "%s: Open page detected!\nCall EndPage before this method!",                             // 103
    "%s: Invalid page number!",                                                              // 104
    "%s: Unknown error!",                                                                    // 105
    "%s: Cannot open file!",                                                                 // 106
    "%s: Orientation must be a multiple of 90!",                                             // 107
    "%s: Need additional viewer preference value or aditional value is incorrect!",          // 108
    "%s: Additional viewer preference value does not exit!",                                 // 109
    "%s: Viewer preference does not exist!",                                                 // 110
    "%s: Cannot open PDF file!",                                                             // 111
    "%s: Font size must be greater zero!",                                                   // 112
    "%s: Out of memory!",                                                                    // 113
    "%s: Error compressing stream!",                                                         // 114
    "%s: Invalid value!",                                                                    // 115
    "%s: Font not found!",                                                                   // 116
    "%s: No start position! Set the start position with MoveTo beforehand!",                 // 117
    "%s: No open path found!\nYou must create a path before calling this function.",         // 118
    "%s: No clipping path found!\nCall BeginClipPath, draw a path and then call ClipPath.",  // 119
    "%s: No open path found!",                                                               // 120
    "%s: Floating point error: value is not a number!",                                      // 121
    "%s: MoveTo was called without drawing a path!",                                         // 122
    "%s: Open path found!\nYou must call StrokePath, FillPath or ClosePath finally to make a path visible!",  // 123
    "%s: Graphics state was saved but not restored!",                                             // 124
    "%s: Graphics state was not saved!",                                                          // 125
    "%s: Line dash pattern contains invalid characters!",                                         // 126
    "%s: Error reading TrueType font!",                                                           // 127
    "%s: CMAP table not found!",                                                                  // 128
    "%s: LOCA table not found!",                                                                  // 129
    "%s: POST table not found!",                                                                  // 130
    "%s: Name table not found!",                                                                  // 131
    "%s: Error reading name table!",                                                              // 132
    "%s: This object type supports only RGB colors!",                                             // 133
    "%s: MAXP table not found!",                                                                  // 134
    "%s: HEAD table not found!",                                                                  // 135
    "%s: HHEA table not found!",                                                                  // 136
    "%s: GLYF table not found!",                                                                  // 137
    "%s: HMTX table not found!",                                                                  // 138
    "%s: Error writing font file!",                                                               // 139
    "%s: Invalid handle!",                                                                        // 140
    "%s: Code page is not supported!",                                                            // 141
    "%s: Clipping mode does not exist!",                                                          // 142
    "%s: Fill mode does not exist!",                                                              // 143
    "%s: Filename with no extension!",                                                            // 144
    "%s: Unsupported image format!",                                                              // 145
    "%s: Error reading image!",                                                                   // 146
    "%s: BitsPerPixel must be between 1 to 32!",                                                  // 147
    "%s: Buffer is NULL!",                                                                        // 148
    "%s: Buffer length is shorter than expected!",                                                // 149
    "%s: String value cannot be NULL!",                                                           // 150
    "%s: The PDF file was not created in memory!",                                                // 151
    "%s: The color space contains more or less colors than expexted!",                            // 152
    "%s: Error reading color space!",                                                             // 153
    "%s: Bounding box does not exist!",                                                           // 154
    "%s: No open template detected!",                                                             // 155
    "%s: No open pattern detected!",                                                              // 156
    "%s: Unknown color mode!",                                                                    // 157
    "%s: The height must be greater or equal to the active font size or leading!",                // 158
    "%s: Unsupported image format!",                                                              // 159
    "%s: File size is shorter than expected!",                                                    // 160
    "%s: Unsupported file version!",                                                              // 161
    "%s: Error reading file!",                                                                    // 162
    "%s: Unicode is not supported with Type1 fonts!",                                             // 163
    "%s: Radius must be greater zero!",                                                           // 164
    "%s: Invalid file header!",                                                                   // 165
    "%s: Cannot find startxref!",                                                                 // 166
    "%s: Error reading trailer!",                                                                 // 167
    "%s: Unsupported compresion filter!",                                                         // 168
    "%s: Stream object is shorter than expected!",                                                // 169
    "%s: Error decompressing stream!",                                                            // 170
    "%s: Unsupported predictor function!",                                                        // 171
    "%s: Stream contains invalid values!",                                                        // 172
    "%s: Object number is greater than expected!",                                                // 173
    "%s: Offset does not match with object!",                                                     // 174
    "%s: PDF file is encrypted but contains no valid ID!",                                        // 175
    "%s: Unsupported encryption filter!",                                                         // 176
    "%s: String value is longer or shorter than excpected!",                                      // 177
    "%s: Need a password to decrypt the file!",                                                   // 178
    "%s: Incorrect open password!",                                                               // 179
    "%s: Incorrect owner password!",                                                              // 180
    "%s: Wrong password!",                                                                        // 181
    "%s: Error reading xref!",                                                                    // 182
    "%s: Error reading Catalog object!",                                                          // 183
    "%s: Error reading Page Tree!",                                                               // 184
    "%s: Error reading dictionary array!",                                                        // 185
    "%s: Error reading page type!",                                                               // 186
    "%s: No open import file!",                                                                   // 187
    "%s: Page does not exist!",                                                                   // 188
    "%s: Scale factor must greater zero!",                                                        // 189
    "%s: Error reading dictionary!",                                                              // 190
    "%s: Error reading page: Media box not found!",                                               // 191
    "%s: Invalid object reference!",                                                              // 192
    "%s: Cannot find page resources!",                                                            // 193
    "%s: Error reading object!",                                                                  // 194
    "%s: Stream length is invalid or cannot be found!",                                           // 195
    "%s: PDF file contains less objects than expected!",                                          // 196
    "%s: Parent bookmark does not exist!",                                                        // 197
    "%s: Destination type does not exist!",                                                       // 198
    "%s: No open Article Thread",                                                                 // 199
    "%s: If the flag ifImportAsPage is set, you must open a page before calling this function!",  // 200
    "%s: Page is already imported! If the flag ifImportAsPage is set, a page cannot be imported or placed "
    "again!",                                                                                       // 201
    "%s: This is a CJK font that does not support the selected code page!",                         // 202
    "%s: CJK encodings are not supported with Type1 fonts!",                                        // 203
    "%s: The selected font does not support CJK encoding!",                                         // 204
    "%s: Selected CJK encoding is not supported by this font!",                                     // 205
    "%s: TrueType table is shorter than expected!",                                                 // 206
    "%s: Search path were already added!",                                                          // 207
    "%s: Path does not exist!",                                                                     // 208
    "%s: No valid files found in directory!",                                                       // 209
    "%s: Cannot open metric file!",                                                                 // 210
    "%s: Cannot open font file!",                                                                   // 211
    "%s: Error reading AFM metric file!",                                                           // 212
    "%s: Cannot find bounding box in PFB file!",                                                    // 213
    "%s: Multiple Master fonts are not supported!",                                                 // 214
    nullptr,                                                                                        // 215
    "%s: Operation canceled!",                                                                      // 216
    "%s: Parent field does not exist!",                                                             // 217
    "%s: A Parent Field can only be a radio button for checkboxes or a group field!",               // 218
    "%s: Duplicate export value!",                                                                  // 219
    "%s: The field name cannot be an empty string!",                                                // 220
    "%s: Duplicate field names are only allowed for fields of the same type!",                      // 221
    "%s: The export value cannot be an empty string!",                                              // 222
    "%s: Form fields support the code page 1252 only!",                                             // 223
    "%s: An open continue text block is still active!",                                             // 224
    "%s: You must call BeginContinueText() before AddContinueText()!",                              // 225
    "%s: Field must be a handle of a combo box or list box!",                                       // 226
    "%s: The field width or height is too small!",                                                  // 227
    "%s: Field must be a text field handle!",                                                       // 228
    "%s: Content stream contains unbalanced save/restore operators!",                               // 229
    "%s: Content stream contains invalid operators!",                                               // 230
    "%s: Stack is not initialized!",                                                                // 231
    "%s: Pointer cannot be NULL!",                                                                  // 232
    "%s: Invalid template index!",                                                                  // 233
    "%s: Enum constant is not defined!",                                                            // 234
    "%s: Invalid action handle!",                                                                   // 235
    "%s: Invalid object handle!",                                                                   // 236
    "%s: Event is not defined for the selected object type!",                                       // 237
    "%s: This is not a JavaScript action!",                                                         // 238
    "%s: An action for the specified event is already defined!",                                    // 239
    "%s: Invalid object type!",                                                                     // 240
    "%s: Source and destination action are the same!",                                              // 241
    "%s: Operation or property is not defined for the selected field type!",                        // 242
    "%s: Duplicate JavaScript name!",                                                               // 243
    "%s: The text color must not be transparent!",                                                  // 244
    "%s: Name tree is too large!",                                                                  // 245
    "%s: Duplicate value!",                                                                         // 246
    "%s: Invalid field handle!",                                                                    // 247
    "%s: Action must be a handle of a submit or reset form action!",                                // 248
    "%s: Field not found!",                                                                         // 249
    "%s: Unsupported color depth!",                                                                 // 250
    "%s: Invalid image index!",                                                                     // 251
    "%s: Unknown metafile format!",                                                                 // 252
    "%s: The line width must be smaller than Distance / 2!",                                        // 253
    "%s: Font size is too large!",                                                                  // 254
    "%s: Invalid action index!",                                                                    // 255
    "%s: Stream was not changed!",                                                                  // 256
    "%s: CJK Unicode code pages must be used with the ANSI version of a text method!",              // 257
    "%s: GDI is unable to convert the WMF file to EMF!",                                            // 258
    "%s: Clipping draw modes are not allowed inside of continue text blocks!",                      // 259
    "%s: Lefthand width of the list is too large!",                                                 // 260
    "%s: Number of nested list levels exceeded",                                                    // 261
    "%s: Restore list without preceeding create list!",                                             // 262
    "%s: Image format is not a supported multipage image format!",                                  // 263
    "%s: Unable to create a temp file!",                                                            // 264
    "%s: Cannot write buffer to temp file!",                                                        // 265
    "%s: This image format is currently disabled!",                                                 // 266
    "%s: This function is supported under Windows only!",                                           // 267
    "%s: Check box names inside a group field must be unique!",                                     // 268
    "%s: Value index does not exist!",                                                              // 269
    "%s: You must set the start point with MoveTo() before drawing a line!",                        // 270
    nullptr,                                                                                        // 271
    "%s: Cannot open certificate file -> Check file path and password!",                            // 272
    "%s: Cannot create signature!",                                                                 // 273
    "%s: Cannot get user certificate!",                                                             // 274
    "%s: Cannot find the certificate owner. This certificate cannot be used to sign a PDF file!",   // 275
    "%s: Cannot get private key!",                                                                  // 276
    "%s: Invalid private / public key pair!",                                                       // 277
    "%s: A field name must not contain a period character (.)!",                                    // 278
    "%s: Certificates with 2048 or 4096 bit encrpyted keys are not supported!",                     // 279
    "%s: CJK support has been disabled -> Check your configuration in drv_type!",                   // 280
    "%s: PDF import has been disabled -> Check your configuration in drv_type!",                    // 281
    "%s: Error reading certificate file!",                                                          // 282
    "%s: Invalid ASN1 object length!",                                                              // 283
    "%s: Unknown certificate file format!",                                                         // 284
    "%s: Invalid ASN1 version!",                                                                    // 285
    "%s: Invalid or damaged ICC profile!",                                                          // 286
    "%s: Unsupported ICC device class!",                                                            // 287
    "%s: Unsupported ICC input color space!",                                                       // 288
    "%s: PDF/X or PDF/A compliant PDF files must not be encrypted!",                                // 289
    "%s: PDF/X and PDF/A compliant PDF files require an ICC Profile! -> See AddRenderingIntent()",  // 290
    "%s: Error reading PDF function!",                                                              // 291
    "%s: Image stream uses an unknown filter!",                                                     // 292
    "%s: Error reading font dictionary!",                                                           // 293
    "%s: Unknown font format!",                                                                     // 294
    "%s: The callback function cannot be NULL!",                                                    // 295
    "%s: Font does not support symbol encoding!",                                                   // 296
    "%s: Resource object not found!",                                                               // 297
    "%s: Invalid inline color space found!",                                                        // 298
    "%s: Open path found! Text cannot be drawn into an open path; the path is discarded!",          // 299
    "%s: No graphics state values are set!",                                                        // 300
    "%s: File uses multiple device color spaces!",                                                  // 301
    "%s: Print flag of %d annotations changed to printable!",                                       // 302
    "%s: Removed %d transfer functions in extendet graphic states!",                                // 303
    "%s: Stack overflow!",                                                                          // 304
    "%s: Stack underflow!",                                                                         // 305
    "%s: Font contains an invalid or damaged encoding!",                                            // 306
    "%s: File contains tranfer functions!",                                                         // 307
    "%s: Non-embedded font found!",                                                                 // 308
    "%s: Missing glyph!",                                                                           // 309
    "%s: File contains layers!",                                                                    // 310
    "%s: The Interploate key of an inline image is set to true!",                                   // 311
    "%s: %d Prohibited annotations deleted!",                                                       // 312
    "%s: File contains prohibited multimedia annotations!",                                         // 313
    "%s: %d Actions deleted!",                                                                      // 314
    "%s: File contains prohibited actions!",                                                        // 315
    "%s: %d JavaScripts deleted!",                                                                  // 316
    "%s: File contains prohibited JavaScript functions!",                                           // 317
    "%s: Invalid rendering intent found!",                                                          // 318
    "%s: File contains transparent objects!",                                                       // 319
    "%s: File contains form fields!",                                                               // 320
    "%s: File contains 3D annotations!",                                                            // 321
    "%s: Non embedded CID font found!",                                                             // 322
    "%s: Invalid embedded font file found!",                                                        // 323
    "%s: One or more digital signatures were deleted!",                                             // 324
    "%s: %d Damaged annotations deleted!",                                                          // 325
    nullptr,                                                                                        // 326
    "%s: Unsupported ICC Profile version!",                                                         // 327
    "%s: This profile does not support the requied color space!",                                   // 328
    "%s: JPEG2000 compressed image found!",                                                         // 329
    "%s: Unknown 3D View base transformation!",                                                     // 330
    "%s: Field of view (FOV) must be between 0 and 180 for perspective views, greater zero otherwise!",  // 331
    "%s: The 3D View handle must not be NULL!",                                                         // 332
    "%s: OpenType fonts are not allowed in PDF/A!",                                                     // 333
    "%s: Required glyph not found!",                                                                    // 334
    "%s: One or more embedded files were deleted!",                                                     // 335
    "%s: One or more OPI comments were deleted!",                                                       // 336
    "%s: The Key must be defined as 7 bit ASCII string without escape or space characters!",            // 337
    "%s: Mutliple documents with layers cannot be imported!",                                           // 338
    "%s: Cannot replace damaged font %s! Original font not found!",                                     // 339
    "%s: Font \"%s\" does not allow embedding!",                                                        // 340
    "%s: Font embedding is required but not allowed due to licensing restrictions. Cannot load font!",  // 341
    "%s: Font contains an invalid hmtx table!",                                                         // 342
    "%s: Invalid date / time value!",                                                                   // 343
    "%s: Data type for key \"%s\" does not match definition in collection field!",                      // 344
    "%s: Feature or value is not supported by this annotation type!",                                   // 345
    "%s: No open collection!",                                                                          // 346
    "%s: Mulitple columns are set to column index %d!",                                                 // 347
    "%s: The document contains already a destination with this name!",                                  // 348
    nullptr,                                                                                            // 349
    "%s: RC4 encryption and decryption has been disabled!",                                             // 350
    "%s: Signing is not possible due to disabled signature handler!",                                   // 351
    "%s: Hidden signatures are not allowed in PDF/A compliant PDF files!",                              // 352
    "%s: %d Hidden signature fields changed to visible!",                                               // 353
    "%s: PDF file contains OPI comments!",                                                              // 354
    "%s: PDF file contains embedded files!",                                                            // 355
    "%s: Cannot convert the PDF file without invalidating the digital signature!",                      // 356
    "%s: The parameter %s contains invalid values!",                                                    // 357
    "%s: The EMF converter has been disabled!",                                                         // 358
    "%s: Invalid base or alternate color space!",                                                       // 359
    "%s: XFA form found!",                                                                              // 360
    "%s: XFA Forms cannot be edited with Vidudi!",                                                      // 361
    "%s: Embedded font contains inconsistent glyph widths!",                                            // 362
    "%s: Error reading postscript calculator function!",                                                // 363
    "%s: A DeviceN color space cannot contain more than 32 colorants!",                                 // 364
    "%s: Error applying the bidirectional algorithm!",                                                  // 365
    "%s: Multibyte strings cannot be replaced with ReplacePageText()!",                                 // 366
    "%s: Cannot create device context for font selection!",                                             // 367
    "%s: The image buffer must not be compressed! Set the flag pfDecomprAllImages in ParseContent()!",  // 368
    "%s: No image in memory! You must call CreateImage() before this function!",                        // 369
    "%s: Cannot process LZW encoded PDF files or inline images with disabled LZW decoder!",             // 370
    "%s: Cannot process CCITT Fax encoded images with disabled CCITT Fax decoder!",                     // 371
    "%s: The source and destination template cannot be the same!",                                      // 372
    "%s: Cannot create font iterator; no system fonts loaded!",                                         // 373
    "%s: Cannot get fork size!",                                                                        // 374
    "%s: No open tag found!",                                                                           // 375
    "%s: You must create a structure before calling this function!",                                    // 376
    "%s: Open tag found! All tags must be closed before closing a page or template!",                   // 377
    "%s: Charstring contains unknown CFF operators!",                                                   // 378
    "%s: Too many nested subr calls in charstring!",                                                    // 379
    "%s: Unknown charstring format!",                                                                   // 380
    "%s: LZW compressed inline image found!",                                                           // 381
    "%s: A number value in a content stream exceeds PDF limits!",                                       // 382
    "%s: Content stream contains an invalid restore graphic state operator!",                           // 383
    "%s: Content stream exceeds nested graphic states limit!",                                          // 384
    "%s: CID font uses non-embedded CMap!",                                                             // 385
    "%s: Alternate image found!",                                                                       // 386
    "%s: Number of components does not match the number of components of the color space!",             // 387
    "%s: The use of PostScript XObjects is prohibited in PDF/A!",                                       // 388
    "%s: Either the Open or Owner password is not reversible!",                                         // 389
    "%s: AES encryption and decryption has been disabled!",                                             // 390
    "%s: Certificate uses an unsupported encrpytion key length!",                                       // 391
    "%s: The colorant %s is not defined in the color space!",                                           // 392
    "%s: Colorant missmatch: \"%s\" refers to \"%s\" in the Separation color space!",                   // 393
    "%s: Content stream contains unknown operators!",                                                   // 394
    "%s: One or more Metadata streams were deleted!",                                                   // 395
    "%s: File contains a damaged font!",                                                                // 396
    "%s: Name object is longer than 127 bytes!",                                                        // 397
    "%s: CFF table not found!",                                                                         // 398
    "%s: No form fields in memory!",                                                                    // 399
    "%s: Font: \"%s\" %d Glyphs not found!",                                                            // 400
    "%s: This is no valid CMap file!",                                                                  // 401
    "%s: Error loading CMap file!",                                                                     // 402
    "%s: CMap file not found!",                                                                         // 403
    "%s: Required base cmap file not found!",                                                           // 404
    "%s: The ~rearrangedfont operator is not permitted in PDF compatible CMaps!",                       // 405
    "%s: The ~usematrix operator is not permitted in PDF compatible CMaps!",                            // 406
    "%s: Glyph metrics of alternate font are not compatible!",                                          // 407
    "%s: Structur size must be set to sizeof(StructureName)!",                                          // 408
    "%s: Cannot load required CID to Unicode CMap file!",                                               // 409
    "%s: CID font and CMap file are incompatible!",                                                     // 410
    "%s: Cannot find usp10.dll. Uniscribe features are disabled!",                                      // 411
    "%s: Required Uniscribe function not found. Uniscribe features are disabled!",                      // 412
    "%s: Cannot create structure tree. Incomplete structure data has already been imported!",           // 413
    "%s: Invalid font index!",                                                                          // 414
    nullptr,                                                                                            // 415
    nullptr,                                                                                            // 416
    "%s: CloseAndSignFileExt() must be called before this function!",                                   // 417
    "%s: Required font: \"%s\" not found!",                                                             // 418
    "%s: Invalid image mask found in inline image!",                                                    // 419
    "%s: Object number has wrong format!",                                                              // 420
    "%s: Name object with zero length!",                                                                // 421
    "%s: Cannot find a free object link name!",                                                         // 422
    "%s: No open layer in memory!",                                                                     // 423
    "%s: Cannot write data to output file!",                                                            // 424
};

// Number of index 0 in the second table, which has its own base so that the gap after 424 needs no
// filler entries. Error 1109 is at index 1109 - 1100 = 9, "Value exceeds valid range!". The
// subtraction wraps here too, so a general number such as 424 gives an index far beyond the table
// and fails a test against its size. The first table can grow to 1000 entries, ending at 1099,
// before its numbers would run into this range.
inline constexpr uint32_t kFirstDriverMessage = 1100;
// Holds 1133 - 1100 + 1 = 34 texts under the same position rule as kMessages: append at the end,
// raise the size, and keep the place of a number that is dropped. There are no empty slots here,
// and no text has a placeholder beyond the operation's name, so that name is the only argument to
// pass. Texts are not unique: 1114 and 1116 read the same, as do 145 and 159 in the general table,
// so compare error numbers and never the wording to tell errors apart.
inline constexpr std::array<const char*, 34> kDriverMessages = {
    "%s: TrueType font exceeds maximum size of 32768 bytes!",                                        // 1100
    "%s: Type1 fonts are not supported in PCL mode!",                                                // 1101
    "%s: No open document detected!",                                                                // 1102
    "%s: An open document is already in memory!",                                                    // 1103
    "%s: The output stream cannot be NULL!",                                                         // 1104
    "%s: Pixel format is not supported by this encoder!",                                            // 1105
    "%s: CCITT Fax compression requires 8 bit gray input!",                                          // 1106
    "%s: The color space cannot be changed inside an open page!",                                    // 1107
    "%s: This function is not implemented!",                                                         // 1108
    "%s: Value exceeds valid range!",                                                                // 1109
    "%s: Path is too large!",                                                                        // 1110
    "%s: No feature configuration available!",                                                       // 1111
    "%s: No standard font handler available!",                                                       // 1112
    "%s: This is not a valid PCL 6 stream!",                                                         // 1113
    "%s: Unknown PCL 6 operator!",                                                                   // 1114
    "%s: Wrong data type used in PCL 6 Stream!",                                                     // 1115
    "%s: Unknown PCL 6 operator!",                                                                   // 1116
    "%s: PCL 6 stream contains unknown escape sequences!",                                           // 1117
    "%s: ASCII PCL 6 streams are not supported!",                                                    // 1118
    "%s: Unknown constant set to required property!",                                                // 1119
    "%s: No free pattern ID available!",                                                             // 1120
    "%s: User defined stream with unknown format found!",                                            // 1121
    "%s: Required parameter for PCL 6 operator not found!",                                          // 1122
    "%s: ExecStream: Embedded stream not found!",                                                    // 1123
    "%s: PCL 6 stream contains invalid operator sequences!",                                         // 1124
    "%s: Pattern for brush or pen source is not defined!",                                           // 1125
    "%s: Required indexed color space for a pattern not found!",                                     // 1126
    "%s: Multiple definitions of the same font found!",                                              // 1127
    "%s: User defined streams with another endian configuration as the session are not supported!",  // 1128
    "%s: Delta row compression is not supported in protocol version 2.0!",                           // 1129
    "%s: SetDefaultGS operator is not supported in protocol version 2.0!",                           // 1130
    "%s: PCL 5 font selection strings are supported in protocol version 3.0 only!",                  // 1131
    "%s: Glyph rendering error!",                                                                    // 1132
    "%s: The image was loaded with another orientation!",                                            // 1133
};

}  // namespace Vidudi
