/** What the product's own credentials begin with: the product word, the kind and a "_" after each. */
export const ZOVA_CREDENTIAL_PREFIXES = {
  gateway: "zova_gwt_",
  remoteMcp: "zova_rmcp_",
  coordinator: "zova_rcoord_",
  maintenance: "zova_mnt_",
  organization: "zova_org_",
} as const;
