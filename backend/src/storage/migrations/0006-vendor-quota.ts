/*
 * Makes a table with at most one quota text per vendor.
 */
import type { Migration } from "./index.ts";

export const vendorQuota: Migration = {
  name: "0006-vendor-quota",
  up: (db) => db.exec("CREATE TABLE vendor_quota (vendor TEXT PRIMARY KEY, quota TEXT NOT NULL) STRICT, WITHOUT ROWID"),
};
